import { Refusal } from "../model/refusal.ts";
import type { Vec3 } from "../model/types.ts";
import { compact, type Edge, type EdgeKey, edgeKey, edgeMap, type Face, type PolyMesh, sides } from "./poly-mesh.ts";
import { add, dot, length, scaled, subtract, unit } from "./vectors.ts";

/** Most of an edge that the bevel at one of its ends may use up, so that two bevels never meet. */
const MOST_OF_EDGE = 0.45;
/** A corner this close to a needle or to a straight line (radians) has no sound place for its new vertex. */
const LEAST_ANGLE = 0.001;

/**
 * Replaces every chosen edge by a flat strip. Where chosen edges meet, a polygon closes the corner; where one ends
 * alone, a triangle runs out to its old end. A refusal leaves the mesh as it was.
 */
export function bevelEdges(mesh: PolyMesh, edgeKeys: Iterable<EdgeKey>, width: number): PolyMesh {
  const chosen = chosenEdges(mesh, edgeKeys, width);
  const bevel = moveCorners(mesh, chosen, width);
  const faces = [
    ...mesh.faces.map((face, index) => shrunkFace(face, index, chosen, bevel)),
    ...[...chosen.values()].flatMap((edge) => strip(mesh, edge, bevel)),
    ...cornerCaps(mesh, bevel),
  ];
  mesh.verts = bevel.verts;
  mesh.faces = faces;
  return compact(mesh);
}

interface Bevel {
  /** The old vertices, and after them the new ones. */
  readonly verts: Vec3[];
  /** How many chosen edges end in a vertex. */
  readonly edgesAt: ReadonlyMap<number, number>;
  /** The new vertex at a face's corner, by `pair(face, vertex)`; a corner without one stays. */
  readonly corners: ReadonlyMap<string, number>;
  /** The new vertices that lie on an edge that stays, by `pair(near end, far end)`. */
  readonly onEdges: ReadonlyMap<string, number>;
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
      if (another) {
        if (edgesAt.get(vertex) === 1) return;
        throw new Refusal("Tuto kombinaci hran zatím zkosit neumím. Vyber celé obvody nebo samostatné hrany.");
      }
      const point = add(mesh.verts[vertex]!, cornerShift(arms, width, staying));
      // The faces on both sides of a staying edge share the vertex on it, or a crack would open between them.
      const moved = (staying && onEdges.get(staying.key)) ?? verts.push(point) - 1;
      if (staying) onEdges.set(staying.key, moved);
      corners.set(pair(index, vertex), moved);
    });
  });
  return { verts, edgesAt, corners, onEdges };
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
  if (staying) {
    const room = MOST_OF_EDGE * length(staying.vector);
    return scaled(unit(staying.vector), Math.min(width / Math.sin(angle), room));
  }
  const shorter = Math.min(length(first.vector), length(second.vector));
  const room = (MOST_OF_EDGE * shorter) / Math.max(0.05, Math.cos(angle / 2));
  return scaled(unit(add(u, v)), Math.min(width / Math.sin(angle / 2), room));
}

/** The face with its corners moved; where it keeps one beside a bevel, it takes up the vertex on its edge there. */
function shrunkFace(face: Face, index: number, chosen: ReadonlyMap<EdgeKey, Edge>, bevel: Bevel): Face {
  const stays = (vertex: number) => !bevel.corners.has(pair(index, vertex));
  return [...sides(face)].flatMap(([from, to]) => {
    const outline = [cornerOf(bevel, index, from)];
    if (chosen.has(edgeKey(from, to))) return outline;
    const nearFrom = stays(from) ? bevel.onEdges.get(pair(from, to)) : undefined;
    const nearTo = stays(to) ? bevel.onEdges.get(pair(to, from)) : undefined;
    return [...outline, nearFrom, nearTo].filter((vertex) => vertex !== undefined);
  });
}

/** The flat strip in place of an edge, and a triangle at each end where no other chosen edge goes on. */
function strip(mesh: PolyMesh, edge: Edge, bevel: Bevel): Face[] {
  const [left, right] = edge.faces as [number, number];
  const [from, to] = [...sides(mesh.faces[left]!)].find(([a, b]) => edgeKey(a, b) === edgeKey(edge.a, edge.b))!;
  const [leftFrom, leftTo] = [cornerOf(bevel, left, from), cornerOf(bevel, left, to)];
  const [rightFrom, rightTo] = [cornerOf(bevel, right, from), cornerOf(bevel, right, to)];
  const faces = [[leftTo, leftFrom, rightFrom, rightTo]];
  if (bevel.edgesAt.get(from) === 1) faces.push([rightFrom, leftFrom, from]);
  if (bevel.edgesAt.get(to) === 1) faces.push([leftTo, rightTo, to]);
  return faces.flatMap(withoutRepeats);
}

/** A polygon without the corners that fell together, or none when no area is left. */
function withoutRepeats(corners: Face): Face[] {
  const face = corners.filter((corner, i) => corner !== corners.at(i - 1));
  return new Set(face).size < 3 ? [] : [face];
}

/** The polygons that close the corners where chosen edges meet. */
function cornerCaps(mesh: PolyMesh, bevel: Bevel): Face[] {
  const facesAt = new Map<number, number[]>();
  for (const [vertex, count] of bevel.edgesAt) if (count > 1) facesAt.set(vertex, []);
  mesh.faces.forEach((face, index) => {
    for (const vertex of face) facesAt.get(vertex)?.push(index);
  });
  return [...facesAt].flatMap(([vertex, faces]) =>
    withoutRepeats(aroundVertex(mesh, vertex, faces).map((face) => cornerOf(bevel, face, vertex))),
  );
}

/** The faces at a vertex in their order around it, counter-clockwise seen from outside. */
function aroundVertex(mesh: PolyMesh, vertex: number, faces: readonly number[]): number[] {
  const neighbour = (face: number, step: 1 | -1): number => {
    const corners = mesh.faces[face]!;
    return corners.at((corners.indexOf(vertex) + step) % corners.length)!;
  };
  const faceAfter = new Map(faces.map((face) => [neighbour(face, -1), face]));
  let last = faces[0]!;
  const walk = new Set([last]);
  while (walk.size < faces.length) {
    const next = faceAfter.get(neighbour(last, 1));
    if (next === undefined || walk.has(next)) {
      throw new Refusal("Kolem rohu není uzavřená síť, zkosení nejde dokončit.");
    }
    walk.add(next);
    last = next;
  }
  // Each face of the walk lies clockwise of the one before.
  return [...walk].reverse();
}
