import type { Vec3 } from "../model/types.ts";
import {
  edgeKey,
  edgeMap,
  type Face,
  faceCenter,
  faceNormal,
  mirrorPartners,
  type PolyMesh,
  sides,
} from "./poly-mesh.ts";
import { add, between, cross, dot, mean, scaled, subtract, unit } from "./vectors.ts";

/** How near to X = 0 a vertex counts as lying on the mirror plane. */
const ON_PLANE = 0.0001;

/**
 * Moves the chosen vertices by `move`. With symmetry, a mirror partner that is not chosen itself follows as the mirror
 * image, and those on the plane X = 0 stay on it. Whoever moves the same vertices again and again from where they began
 * finds the partners once, before the first move, and gives them as `known`: in the middle of a drag they no longer lie
 * opposite each other.
 */
export function transformVerts(
  mesh: PolyMesh,
  verts: Iterable<number>,
  move: (point: Vec3) => Vec3,
  symmetric = false,
  known?: readonly number[],
): void {
  const chosen = new Set(verts);
  const partners = known ?? (symmetric ? mirrorPartners(mesh, chosen) : []);
  const isOnPlane = (vertex: number) => Math.abs(mesh.verts[vertex]![0]) < ON_PLANE;
  const isMirrored = (vertex: number) => (partners[vertex] ?? -1) >= 0 && !chosen.has(partners[vertex]!);
  // Both sides chosen move as one body; held on the plane, their middle would stay behind and fold.
  const holdsPlane = symmetric && ([...chosen].some(isMirrored) || [...chosen].every(isOnPlane));
  for (const vertex of chosen) {
    const isHeld = holdsPlane && isOnPlane(vertex);
    const [x, y, z] = move(mesh.verts[vertex]!);
    mesh.verts[vertex] = [isHeld ? 0 : x, y, z];
  }
  if (!symmetric) return;
  for (const vertex of chosen) {
    const partner = partners[vertex] ?? -1;
    const [x, y, z] = mesh.verts[vertex]!;
    if (partner >= 0 && !chosen.has(partner)) mesh.verts[partner] = [-x, y, z];
  }
}

/**
 * Turns the faces of every body round that a move has mirrored as a whole, or it would be inside out from then on. A
 * body that is mirrored in parts stays as it is wound.
 */
export function turnMirrored(mesh: PolyMesh, moved: ReadonlySet<number>, move: (point: Vec3) => Vec3): void {
  const origin = move([0, 0, 0]);
  const [x, y, z] = (
    [
      [1, 0, 0],
      [0, 1, 0],
      [0, 0, 1],
    ] as const
  ).map((axis) => subtract(move(axis), origin)) as Turn;
  if (dot(cross(x, y), z) >= 0) return;
  const leaders = Uint32Array.from(mesh.verts.keys());
  const leaderOf = (vertex: number): number => {
    let leader = vertex;
    while (leaders[leader] !== leader) leader = leaders[leader] = leaders[leaders[leader]!]!;
    return leader;
  };
  for (const face of mesh.faces) for (const vertex of face) leaders[leaderOf(vertex)] = leaderOf(face[0]!);
  const resting = new Set<number>();
  for (const face of mesh.faces) for (const vertex of face) if (!moved.has(vertex)) resting.add(leaderOf(vertex));
  mesh.faces = mesh.faces.map((face) => (resting.has(leaderOf(face[0]!)) ? face : face.toReversed()));
}

type Turn = [x: Vec3, y: Vec3, z: Vec3];

/** Lifts a region of faces along its mean normal and closes the gap with side walls. Gives the lifted faces back. */
export function extrudeFaces(mesh: PolyMesh, faceIds: Iterable<number>, distance: number): number[] {
  const region = new Set(faceIds);
  if (!region.size) return [];
  const edges = edgeMap(mesh);
  const isRim = (a: number, b: number) =>
    edges.get(edgeKey(a, b))?.faces.filter((face) => region.has(face)).length === 1;

  const lift = scaled(unit(mean([...region].map((face) => faceNormal(mesh, face)))), distance);
  const fanOf = fansOf(mesh, region, isRim);
  const lifted = new Map<number, number>();
  const liftedFrom = (index: number, vertex: number) => {
    const fan = fanOf(index, vertex);
    const known = lifted.get(fan) ?? mesh.verts.push(add(mesh.verts[vertex]!, lift)) - 1;
    lifted.set(fan, known);
    return known;
  };
  const walls: Face[] = [];
  const tops = [...region].map((index) => {
    const face = mesh.faces[index]!;
    const top = face.map((vertex) => liftedFrom(index, vertex));
    for (const [a, b] of sides(face)) {
      if (isRim(a, b)) walls.push([a, b, liftedFrom(index, b), liftedFrom(index, a)]);
    }
    return [index, top] as const;
  });
  for (const [index, top] of tops) mesh.faces[index] = top;
  mesh.faces.push(...walls);
  return [...region];
}

/**
 * Numbers the fans of chosen faces around each vertex. Faces that touch only in that vertex are two fans: with one lifted
 * vertex for both, the walls of each would meet those of the other there.
 */
function fansOf(mesh: PolyMesh, region: ReadonlySet<number>, isRim: (a: number, b: number) => boolean) {
  const count = mesh.verts.length;
  const leaders = new Map<number, number>();
  const leaderOf = (corner: number): number => {
    const leader = leaders.get(corner) ?? corner;
    return leader === corner ? corner : leaderOf(leader);
  };
  const firstAlong = new Map<string, number>();
  for (const index of region) {
    for (const [a, b] of sides(mesh.faces[index]!)) {
      if (isRim(a, b)) continue;
      const key = edgeKey(a, b);
      const neighbour = firstAlong.get(key);
      if (neighbour === undefined) firstAlong.set(key, index);
      else for (const end of [a, b]) leaders.set(leaderOf(index * count + end), leaderOf(neighbour * count + end));
    }
  }
  return (face: number, vertex: number) => leaderOf(face * count + vertex);
}

/** Shrinks every given face towards its own centre inside a ring of quads. Gives the inner faces back. */
export function insetFaces(mesh: PolyMesh, faceIds: Iterable<number>, amount: number): number[] {
  const share = Math.min(0.95, Math.max(0.01, amount));
  const faces = [...faceIds];
  for (const index of faces) {
    const center = faceCenter(mesh, index);
    const outer = mesh.faces[index]!;
    const inner = outer.map((vertex) => mesh.verts.push(between(mesh.verts[vertex]!, center, share)) - 1);
    outer.forEach((vertex, i) => {
      const next = (i + 1) % outer.length;
      mesh.faces.push([vertex, outer[next]!, inner[next]!, inner[i]!]);
    });
    mesh.faces[index] = inner;
  }
  return faces;
}
