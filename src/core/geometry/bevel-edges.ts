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
  endsOfKey,
  type Face,
  faceNormal,
  isClosed,
  PolyMesh,
  sides,
} from "./poly-mesh.ts";
import { add, cross, dot, length, scaled, subtract, unit } from "./vectors.ts";

/** A corner this close to a needle or to a straight line (radians) has no sound place for its new vertex. */
const LEAST_ANGLE = 0.001;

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
  const bevel = withEnds(mesh, chosen, moveCorners(mesh, chosen, width));
  refuseTooWide(mesh, chosen, bevel);
  const faces = [
    ...mesh.faces.map((face, index) => shrunkFace(face, index, chosen, bevel)),
    ...[...chosen.values()].flatMap((edge) => strip(mesh, edge, bevel)),
    ...cornerCaps(mesh, bevel),
  ];
  const joined = vertexNumbers(mesh.verts.length, bevel.verts);
  const next = new PolyMesh(bevel.verts, faces.map((face) => face.map(joined)).flatMap(withoutRepeats));
  if (isClosed(mesh) && !isClosed(next)) throw new Refusal(TOO_WIDE);
  return next;
}

const TOO_WIDE = "Na tak široké zkosení tu není místo. Zkus menší šířku.";
/** Millimetres within which two places are one: a chamfer beside another one of the same width ends right at its corner. */
const SAME_PLACE = 1e-4;

/** A vertex that has come as far as another one is the same. */
function vertexNumbers(old: number, verts: readonly Vec3[]): (vertex: number) => number {
  const { numberOf, firstRow } = distinctRows(snapToGrid(Float64Array.from(verts.flat()), SAME_PLACE), 3);
  return (vertex) => (vertex < old ? vertex : firstRow[numberOf[vertex]!]!);
}

/** Two chamfers may meet, but neither may take more than is there. */
function refuseTooWide(mesh: PolyMesh, chosen: ReadonlyMap<EdgeKey, Edge>, bevel: Bevel): void {
  const { verts, onEdges } = bevel;
  const isLonger = [...onEdges].some(([key, moved]) => {
    const [near, far] = endsOfKey(key);
    const gone = (from: number, to: number | undefined) => length(subtract(verts[to ?? from]!, verts[from]!));
    return gone(near, moved) + gone(far, onEdges.get(pair(far, near))) > gone(near, far) + SAME_PLACE;
  });
  const isTurned = [...chosen.values()].some(({ a, b, faces }) =>
    faces.some((face) => {
      const [from, to] = [a, b].map((end) => verts[cornerOf(bevel, face, end)]!) as [Vec3, Vec3];
      return dot(subtract(to, from), unit(subtract(mesh.verts[b]!, mesh.verts[a]!))) < -SAME_PLACE;
    }),
  );
  if (isLonger || isTurned) throw new Refusal(TOO_WIDE);
}

interface Bevel {
  /** The old vertices, and after them the new ones. */
  readonly verts: Vec3[];
  /** How many chosen edges end in a vertex. */
  readonly edgesAt: ReadonlyMap<number, number>;
  /** The new vertex at a face's corner, by `pair(face, vertex)`; a corner without one stays. */
  readonly corners: ReadonlyMap<string, number>;
  /** The new vertices that lie on an edge that stays, by `pair(near end, far end)`. */
  readonly onEdges: Map<string, number>;
  /** The vertices that a strip running out flush cuts off, with the new ones at its end: from the face on its left to the other. */
  readonly flush: Map<number, readonly number[]>;
}

const pair = (a: number, b: number): string => `${a}_${b}`;

const cornerOf = ({ corners }: Bevel, face: number, vertex: number): number =>
  corners.get(pair(face, vertex)) ?? vertex;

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
  const verts = [...mesh.verts];
  const edgesAt = new Map<number, number>();
  for (const { a, b } of chosen.values()) for (const end of [a, b]) edgesAt.set(end, (edgesAt.get(end) ?? 0) + 1);
  const corners = new Map<string, number>();
  const onEdges = new Map<string, number>();

  mesh.faces.forEach((face, index) => {
    face.forEach((vertex, i) => {
      if (!edgesAt.has(vertex)) return;
      const arms = [face.at(i - 1)!, face[(i + 1) % face.length]!].map((end) => ({
        isChosen: chosen.has(edgeKey(vertex, end)),
        vector: subtract(mesh.verts[end]!, mesh.verts[vertex]!),
        key: pair(vertex, end),
      })) as [Arm, Arm];
      const [staying, another] = arms.filter((arm) => !arm.isChosen);
      if (another && edgesAt.get(vertex) === 1) return;
      const normal = faceNormal(mesh, index);
      const isDent = dot(cross(arms[1].vector, arms[0].vector), normal) < 0;
      if (isDent && staying) {
        throw new Refusal("Ve vnitřním rohu jde hranu zkosit jen spolu s tou, která na ni navazuje.");
      }
      if (another) {
        throw new Refusal("Tuto kombinaci hran zatím zkosit neumím. Vyber celé obvody nebo samostatné hrany.");
      }
      const shift = cornerShift(arms, width, staying);
      const point = add(mesh.verts[vertex]!, isDent ? scaled(shift, -1) : shift);
      // The faces on both sides of a staying edge share the vertex on it, or a crack would open between them.
      const moved = (staying && onEdges.get(staying.key)) ?? verts.push(point) - 1;
      if (staying) onEdges.set(staying.key, moved);
      corners.set(pair(index, vertex), moved);
    });
  });
  return { verts, edgesAt, corners, onEdges, flush: new Map() };
}

/** Finds what becomes of the vertices where a chosen edge ends alone. */
function withEnds(mesh: PolyMesh, chosen: ReadonlyMap<EdgeKey, Edge>, bevel: Bevel): Bevel {
  const { verts, edgesAt, onEdges, flush } = bevel;
  const facesAt = facesAround(
    mesh,
    [...edgesAt.keys()].filter((vertex) => edgesAt.get(vertex) === 1),
  );
  for (const { a, b } of chosen.values()) {
    for (const [end, other] of [
      [a, b],
      [b, a],
    ] as const) {
      const around = facesAt.get(end);
      if (!around) continue;
      const walk = aroundVertex(mesh, end, around);
      const first = walk.findIndex((face) => neighbour(mesh, face, end, 1) === other);
      const [left, ...rest] = [...walk.slice(first), ...walk.slice(0, first)] as [number, ...number[]];
      const right = rest.pop()!;
      const [from, to] = [left, right].map((face) => verts[cornerOf(bevel, face, end)]!) as [Vec3, Vec3];
      const at = mesh.verts[end]!;
      // The edges that end here between the other faces, and where the plane of the strip cuts them.
      const plane = cross(subtract(mesh.verts[other]!, at), subtract(to, from));
      const cuts = rest.slice(0, -1).map((face) => {
        const far = neighbour(mesh, face, end, -1);
        const along = subtract(mesh.verts[far]!, at);
        return { key: pair(end, far), along, share: dot(subtract(from, at), plane) / dot(along, plane) };
      });
      if (cuts.every(({ share }) => share > 0 && share < 1 + 1e-6)) {
        const points = cuts.map(({ key, along, share }) => {
          const point = verts.push(add(at, scaled(along, share))) - 1;
          onEdges.set(key, point);
          return point;
        });
        flush.set(end, points);
        continue;
      }
      const outwards = unit(cross(subtract(from, to), subtract(at, to)));
      if (rest.some((face) => dot(faceNormal(mesh, face), outwards) < -0.99)) {
        throw new Refusal(TOO_WIDE);
      }
    }
  }
  return bevel;
}

/** One of the two edges of a face that meet in a corner, seen from there. */
interface Arm {
  readonly isChosen: boolean;
  readonly vector: Vec3;
  readonly key: string;
}

/** From a corner to its new place: along the arm that stays, or between the arms when both are chosen. */
function cornerShift([first, second]: readonly [Arm, Arm], width: number, staying: Arm | undefined): Vec3 {
  const [u, v] = [unit(first.vector), unit(second.vector)];
  const angle = Math.acos(Math.max(-1, Math.min(1, dot(u, v))));
  if (angle < LEAST_ANGLE || angle > Math.PI - LEAST_ANGLE) {
    throw new Refusal("U zkosení je příliš plochý nebo ostrý roh.");
  }
  return staying
    ? scaled(unit(staying.vector), width / Math.sin(angle))
    : scaled(unit(add(u, v)), width / Math.sin(angle / 2));
}

/** The face with its corners moved; where it keeps one beside a bevel, it takes up the vertex on its edge there. */
function shrunkFace(face: Face, index: number, chosen: ReadonlyMap<EdgeKey, Edge>, bevel: Bevel): Face {
  const stays = (vertex: number) => !bevel.corners.has(pair(index, vertex));
  return [...sides(face)].flatMap(([from, to]) => {
    const corner = cornerOf(bevel, index, from);
    const outline = corner === from && bevel.flush.has(from) ? [] : [corner];
    if (chosen.has(edgeKey(from, to))) return outline;
    const nearFrom = stays(from) ? bevel.onEdges.get(pair(from, to)) : undefined;
    const nearTo = stays(to) ? bevel.onEdges.get(pair(to, from)) : undefined;
    return [...outline, nearFrom, nearTo].filter((vertex) => vertex !== undefined);
  });
}

/** The flat strip in place of an edge, and a triangle at each end where it doesn't run out flush nor another one goes on. */
function strip(mesh: PolyMesh, edge: Edge, bevel: Bevel): Face[] {
  const [left, right] = edge.faces as [number, number];
  const [from, to] = [...sides(mesh.faces[left]!)].find(([a, b]) => edgeKey(a, b) === edgeKey(edge.a, edge.b))!;
  const [leftFrom, leftTo] = [cornerOf(bevel, left, from), cornerOf(bevel, left, to)];
  const [rightFrom, rightTo] = [cornerOf(bevel, right, from), cornerOf(bevel, right, to)];
  const endAt = (vertex: number) => bevel.flush.get(vertex) ?? [];
  const isStep = (vertex: number) => bevel.edgesAt.get(vertex) === 1 && !bevel.flush.has(vertex);
  const faces = [[leftTo, leftFrom, ...endAt(from), rightFrom, rightTo, ...endAt(to)]];
  if (isStep(from)) faces.push([rightFrom, leftFrom, from]);
  if (isStep(to)) faces.push([leftTo, rightTo, to]);
  return faces.flatMap(withoutRepeats);
}

/** A polygon without the corners that fell together, or none when no area is left. */
function withoutRepeats(corners: Face): Face[] {
  const face = corners.filter((corner, i) => corner !== corners.at(i - 1));
  return new Set(face).size < 3 ? [] : [face];
}

/** The polygons that close the corners where chosen edges meet. */
function cornerCaps(mesh: PolyMesh, bevel: Bevel): Face[] {
  const shared = [...bevel.edgesAt].filter(([, count]) => count > 1).map(([vertex]) => vertex);
  return [...facesAround(mesh, shared)].flatMap(([vertex, faces]) =>
    withoutRepeats(aroundVertex(mesh, vertex, faces).map((face) => cornerOf(bevel, face, vertex))),
  );
}

function facesAround(mesh: PolyMesh, vertices: readonly number[]): Map<number, number[]> {
  const facesAt = new Map(vertices.map((vertex) => [vertex, [] as number[]]));
  mesh.faces.forEach((face, index) => {
    for (const vertex of face) facesAt.get(vertex)?.push(index);
  });
  return facesAt;
}

/** The vertex before or after this one in a face. */
function neighbour(mesh: PolyMesh, face: number, vertex: number, step: 1 | -1): number {
  const corners = mesh.faces[face]!;
  return corners.at((corners.indexOf(vertex) + step) % corners.length)!;
}

/** The faces at a vertex in their order around it, counter-clockwise seen from outside. */
function aroundVertex(mesh: PolyMesh, vertex: number, faces: readonly number[]): number[] {
  const faceAfter = new Map(faces.map((face) => [neighbour(mesh, face, vertex, -1), face]));
  let last = faces[0]!;
  const walk = new Set([last]);
  while (walk.size < faces.length) {
    const next = faceAfter.get(neighbour(mesh, last, vertex, 1));
    if (next === undefined || walk.has(next)) {
      throw new Refusal("Kolem rohu není uzavřená síť, zkosení nejde dokončit.");
    }
    walk.add(next);
    last = next;
  }
  // Each face of the walk lies clockwise of the one before.
  return [...walk].reverse();
}
