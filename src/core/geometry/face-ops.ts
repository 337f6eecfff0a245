import type { Vec3 } from "../model/types.ts";
import {
  edgeKey,
  edgeMap,
  type Face,
  faceCenter,
  faceNormal,
  mirrorPartners,
  type PolyMesh,
  selectionVerts,
  sides,
} from "./poly-mesh.ts";
import { add, between, mean, scaled, unit } from "./vectors.ts";

/** How near to X = 0 a vertex counts as lying on the mirror plane. */
const ON_PLANE = 0.0001;

/**
 * Moves the chosen vertices by `move`. With symmetry, those on the plane X = 0 stay on it, and a mirror partner that is
 * not chosen itself follows as the mirror image. Whoever moves the same vertices again and again from where they began
 * finds the partners once, before the first move: in the middle of a drag they no longer lie opposite each other.
 */
export function transformVerts(
  mesh: PolyMesh,
  verts: Iterable<number>,
  move: (point: Vec3) => Vec3,
  symmetric = false,
  partners: readonly number[] = symmetric ? mirrorPartners(mesh) : [],
): void {
  const chosen = new Set(verts);
  for (const vertex of chosen) {
    const point = mesh.verts[vertex]!;
    const [x, y, z] = move(point);
    mesh.verts[vertex] = [symmetric && Math.abs(point[0]) < ON_PLANE ? 0 : x, y, z];
  }
  if (!symmetric) return;
  for (const vertex of chosen) {
    const partner = partners[vertex] ?? -1;
    const [x, y, z] = mesh.verts[vertex]!;
    if (partner >= 0 && !chosen.has(partner)) mesh.verts[partner] = [-x, y, z];
  }
}

/** Lifts a region of faces along its mean normal and closes the gap with side walls. Gives the lifted faces back. */
export function extrudeFaces(mesh: PolyMesh, faceIds: Iterable<number>, distance: number): number[] {
  const region = new Set(faceIds);
  if (!region.size) return [];
  const edges = edgeMap(mesh);
  const isRim = (a: number, b: number) =>
    edges.get(edgeKey(a, b))?.faces.filter((face) => region.has(face)).length === 1;

  const lift = scaled(unit(mean([...region].map((face) => faceNormal(mesh, face)))), distance);
  const lifted = new Map<number, number>();
  for (const vertex of selectionVerts(mesh, "face", region)) {
    lifted.set(vertex, mesh.verts.push(add(mesh.verts[vertex]!, lift)) - 1);
  }
  const walls: Face[] = [];
  for (const index of region) {
    const face = mesh.faces[index]!;
    for (const [a, b] of sides(face)) if (isRim(a, b)) walls.push([a, b, lifted.get(b)!, lifted.get(a)!]);
    mesh.faces[index] = face.map((vertex) => lifted.get(vertex)!);
  }
  mesh.faces.push(...walls);
  return [...region];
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
