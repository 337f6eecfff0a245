import { Refusal } from "../model/refusal.ts";
import type { Vec3 } from "../model/types.ts";
import { distinctRows, snapToGrid } from "./distinct-rows.ts";
import { withWholeSides } from "./flat-sides.ts";
import {
  compact,
  type Edge,
  type EdgeKey,
  edgeKey,
  edgeMap,
  type Face,
  faceNormal,
  isClosed,
  PolyMesh,
  polygonNormal,
  sides,
} from "./poly-mesh.ts";
import { add, cross, dot, scaled, subtract, unit } from "./vectors.ts";

/** A corner this close to a needle or to a straight line (radians) has no sound place for its new vertex. */
const LEAST_ANGLE = 0.001;
/** Millimetres within which two places are one: a chamfer beside another one of the same width ends right at its corner. */
const SAME_PLACE = 1e-4;
const TOO_WIDE = "Na tak široké zkosení tu není místo. Zkus menší šířku.";

/**
 * Replaces every chosen edge by a flat strip. Where chosen edges meet, a polygon closes the corner; where one ends alone,
 * its strip runs out flush. Only where the edge goes on sharp, or the part does, a triangle ends it. A refusal leaves the
 * mesh as it was.
 */
export function bevelEdges(mesh: PolyMesh, edgeKeys: Iterable<EdgeKey>, width: number): PolyMesh {
  const keys = [...edgeKeys];
  let next: PolyMesh;
  try {
    next = bevelled(mesh, keys, width);
  } catch {
    // Where a flat side lies in pieces, a piece may be too small for what the side has room for.
    next = bevelled(withWholeSides(mesh, keys), keys, width);
  }
  return compact(Object.assign(mesh, next));
}

function bevelled(mesh: PolyMesh, edgeKeys: readonly EdgeKey[], width: number): PolyMesh {
  const chosen = chosenEdges(mesh, edgeKeys, width);
  const bevel = moveCorners(mesh, chosen, width);
  for (const { a, b } of chosen.values()) {
    cutOff(mesh, bevel, a, b);
    cutOff(mesh, bevel, b, a);
  }
  const { verts, fans } = bevel;
  const faces = [
    ...mesh.faces.map((face, index) => shrunkFace(mesh, face, index, bevel)),
    ...[...chosen.values()].map((edge) => strip(mesh, edge, bevel)),
    ...[...fans.keys()].map((vertex) => (bevel.gone.has(vertex) ? [] : cap(mesh, vertex, bevel))),
  ];
  const joined = vertexNumbers(mesh.verts.length, verts);
  const next = new PolyMesh(verts, faces.map((face) => face.map(joined)).flatMap(withoutRepeats));
  if (isClosed(mesh) && !isClosed(next)) throw new Refusal(TOO_WIDE);
  return next;
}

/** A vertex that has come as far as another one is the same. */
function vertexNumbers(old: number, verts: readonly Vec3[]): (vertex: number) => number {
  const { numberOf, firstRow } = distinctRows(snapToGrid(Float64Array.from(verts.flat()), SAME_PLACE), 3);
  return (vertex) => (vertex < old ? vertex : firstRow[numberOf[vertex]!]!);
}

interface Bevel {
  /** The old vertices, and after them the new ones. */
  readonly verts: Vec3[];
  /** The faces around each end of a chosen edge, counter-clockwise seen from outside. The first has one on its right. */
  readonly fans: ReadonlyMap<number, readonly number[]>;
  /** The new vertex at a face's corner, by `pair(face, vertex)`; a corner without one stays. */
  readonly corners: Map<string, number>;
  /** The new vertices that lie on an edge that stays, by `pair(near end, far end)`. */
  readonly onEdges: Map<string, number>;
  /** The vertices of which nothing is left, because a strip runs out flush there. */
  readonly gone: Set<number>;
}

const pair = (a: number, b: number): string => `${a}_${b}`;

function chosenEdges(mesh: PolyMesh, edgeKeys: Iterable<EdgeKey>, width: number): Map<EdgeKey, Edge> {
  if (!(width > 0)) throw new Refusal("Šířka zkosení musí být větší než 0.");
  const edges = edgeMap(mesh);
  const chosen = new Map<EdgeKey, Edge>();
  for (const key of edgeKeys) {
    const edge = edges.get(key);
    if (!edge) throw new Refusal("Vybraná hrana neexistuje.");
    if (edge.faces.length !== 2) {
      throw new Refusal("Zkosit jde jen hranu mezi dvěma plochami (ne okraj otevřené sítě).");
    }
    chosen.set(key, edge);
  }
  return chosen;
}

/** Finds the new vertex for every face corner beside a chosen edge. */
function moveCorners(mesh: PolyMesh, chosen: ReadonlyMap<EdgeKey, Edge>, width: number): Bevel {
  const fans = fansAround(mesh, chosen);
  const bevel: Bevel = { verts: [...mesh.verts], fans, corners: new Map(), onEdges: new Map(), gone: new Set() };
  const { verts, corners, onEdges } = bevel;
  for (const [vertex, fan] of fans) {
    const at = mesh.verts[vertex]!;
    const isChosen = (end: number) => chosen.has(edgeKey(vertex, end));
    const endsAlone = fan.filter((face) => isChosen(neighbour(mesh, face, vertex, 1))).length === 1;
    for (const face of fan.toSorted((a, b) => a - b)) {
      const arms = [neighbour(mesh, face, vertex, -1), neighbour(mesh, face, vertex, 1)] as const;
      const [staying, another] = arms.filter((end) => !isChosen(end));
      if (another !== undefined && endsAlone) continue;
      const [u, v] = arms.map((end) => unit(subtract(mesh.verts[end]!, at))) as [Vec3, Vec3];
      const isDent = dot(cross(v, u), faceNormal(mesh, face)) < 0;
      if (isDent && staying !== undefined) {
        throw new Refusal("Ve vnitřním rohu jde hranu zkosit jen spolu s tou, která na ni navazuje.");
      }
      if (another !== undefined) {
        throw new Refusal("Tuto kombinaci hran zatím zkosit neumím. Vyber celé obvody nebo samostatné hrany.");
      }
      const angle = Math.acos(Math.max(-1, Math.min(1, dot(u, v))));
      if (angle < LEAST_ANGLE || angle > Math.PI - LEAST_ANGLE) {
        throw new Refusal("U zkosení je příliš plochý nebo ostrý roh.");
      }
      // Along the arm that stays, or between the arms when both are chosen.
      const [way, turn] = staying === undefined ? [unit(add(u, v)), angle / 2] : [staying === arms[0] ? u : v, angle];
      const point = add(at, scaled(way, ((isDent ? -1 : 1) * width) / Math.sin(turn)));
      // The faces on both sides of a staying edge share the vertex on it, or a crack would open between them.
      const moved = onEdges.get(pair(vertex, staying ?? -1)) ?? verts.push(point) - 1;
      if (staying !== undefined) onEdges.set(pair(vertex, staying), moved);
      corners.set(pair(face, vertex), moved);
    }
  }
  return bevel;
}

/** Cuts off the vertex where a chosen edge ends alone, if the plane of its strip meets all other edges there. */
function cutOff(mesh: PolyMesh, { verts, fans, corners, onEdges, gone }: Bevel, end: number, other: number): void {
  const fan = fans.get(end)!;
  const [from, to, more] = fan.flatMap((face) => corners.get(pair(face, end)) ?? []).map((corner) => verts[corner]!);
  if (more || !from || !to) return;
  const at = mesh.verts[end]!;
  const plane = cross(subtract(mesh.verts[other]!, at), subtract(to, from));
  const cuts = fan
    .map((face) => neighbour(mesh, face, end, -1))
    .filter((far) => far !== other && !onEdges.has(pair(end, far)))
    .map((far) => {
      const along = subtract(mesh.verts[far]!, at);
      return { far, along, share: dot(subtract(from, at), plane) / dot(along, plane) };
    });
  if (!cuts.every(({ share }) => share > 0 && share < 1 + 1e-6)) return;
  for (const { far, along, share } of cuts) onEdges.set(pair(end, far), verts.push(add(at, scaled(along, share))) - 1);
  gone.add(end);
}

/** What a face has at one of its old corners. */
const cornerOf = ({ corners, gone }: Bevel, face: number, vertex: number): number[] => {
  const corner = corners.get(pair(face, vertex)) ?? vertex;
  return gone.has(corner) ? [] : [corner];
};

/** The face between what is new at its corners and on its edges. None of these may turn round: then the bevel is too wide. */
function shrunkFace(mesh: PolyMesh, face: Face, index: number, bevel: Bevel): Face {
  const { verts, corners, onEdges } = bevel;
  return [...sides(face)].flatMap(([from, to]) => {
    const [near, far] = [onEdges.get(pair(from, to)), onEdges.get(pair(to, from))];
    const start = verts[near ?? corners.get(pair(index, from)) ?? from]!;
    const end = verts[far ?? corners.get(pair(index, to)) ?? to]!;
    const before = subtract(mesh.verts[to]!, mesh.verts[from]!);
    if (dot(subtract(end, start), unit(before)) < -SAME_PLACE) throw new Refusal(TOO_WIDE);
    return [...cornerOf(bevel, index, from), near, far].filter((vertex) => vertex !== undefined);
  });
}

/** The flat strip in place of an edge, with what closes the ends where it runs out flush. */
function strip(mesh: PolyMesh, { a, b, faces }: Edge, bevel: Bevel): Face {
  const [left, right] = faces as [number, number];
  const end = (vertex: number, ...beside: number[]) =>
    bevel.gone.has(vertex) ? cap(mesh, vertex, bevel) : beside.flatMap((face) => cornerOf(bevel, face, vertex));
  const [from, to] = neighbour(mesh, left, a, 1) === b ? [a, b] : [b, a];
  return [...end(from, left, right), ...end(to, right, left)];
}

/** What closes the hole around an old vertex. */
function cap(mesh: PolyMesh, vertex: number, bevel: Bevel): Face {
  const fan = bevel.fans.get(vertex)!;
  const face = fan
    .flatMap((face) => [
      ...cornerOf(bevel, face, vertex),
      bevel.onEdges.get(pair(vertex, neighbour(mesh, face, vertex, -1))),
    ])
    .filter((corner) => corner !== undefined);
  const normal = polygonNormal(bevel.verts, face);
  const isFolded = (each: number) =>
    !bevel.corners.has(pair(each, vertex)) && dot(faceNormal(mesh, each), normal) < -0.99;
  if (fan.some(isFolded)) throw new Refusal(TOO_WIDE);
  return face;
}

/** A polygon without the corners that fell together, or none when no area is left. */
function withoutRepeats(corners: Face): Face[] {
  const face = corners.filter((corner, i) => corner !== corners.at(i - 1));
  return new Set(face).size < 3 ? [] : [face];
}

/** The vertex before or after this one in a face. */
function neighbour(mesh: PolyMesh, face: number, vertex: number, step: 1 | -1): number {
  const corners = mesh.faces[face]!;
  return corners.at((corners.indexOf(vertex) + step) % corners.length)!;
}

/** The faces at both ends of every chosen edge in their order around it. */
function fansAround(mesh: PolyMesh, chosen: ReadonlyMap<EdgeKey, Edge>): Map<number, number[]> {
  const fans = new Map([...chosen.values()].flatMap(({ a, b }) => [a, b]).map((vertex) => [vertex, [] as number[]]));
  mesh.faces.forEach((face, index) => {
    for (const vertex of face) fans.get(vertex)?.push(index);
  });
  for (const [vertex, faces] of fans) {
    const after = (face: number) => neighbour(mesh, face, vertex, 1);
    const faceBefore = new Map(faces.map((face) => [after(face), face]));
    const fan = new Set<number>();
    let next = faces.find((face) => chosen.has(edgeKey(vertex, after(face))));
    for (; next !== undefined && !fan.has(next); next = faceBefore.get(neighbour(mesh, next, vertex, -1)))
      fan.add(next);
    if (fan.size < faces.length) throw new Refusal("Kolem rohu není uzavřená síť, zkosení nejde dokončit.");
    fans.set(vertex, [...fan]);
  }
  return fans;
}
