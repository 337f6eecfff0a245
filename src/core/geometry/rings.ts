/**
 * Rings of quads around flat faces and the tips of cones. Rounding off the uneven triangles there would turn a smooth rim
 * into a cogwheel; beside quads it stays smooth.
 */
import type { Vec3 } from "../model/types.ts";
import { outlineOf, planes } from "./flat-sides.ts";
import { type Face, PolyMesh } from "./poly-mesh.ts";
import { add, between, cross, dot, length, scaled, subtract, unit } from "./vectors.ts";

/** Where the rim turns more than this, a quad has its corner. */
const CORNER = Math.cos(Math.PI / 4);
/** More triangles than this meet only in the tip of a cone or the pole of a ball. */
const MOST_AROUND_VERTEX = 8;

export function withRings(mesh: PolyMesh): PolyMesh {
  return withRingedTips(withRingedPlanes(mesh));
}

function withRingedPlanes(mesh: PolyMesh): PolyMesh {
  const verts = [...mesh.verts];
  const faces = [...mesh.faces];
  for (const { plane, normal } of planes(mesh)) {
    const rim = outlineOf(mesh, plane);
    if (!rim || isEven(mesh, plane, rim)) continue;
    const inner = innerRim(mesh, plane, rim, normal);
    if (!inner) continue;
    const rings = [0.5, 1].map(
      (way) =>
        new Map([...inner].map(([vertex, point]) => [vertex, verts.push(between(verts[vertex]!, point, way)) - 1])),
    );
    const ringed = (ring: number, vertex: number) => rings[ring]?.get(vertex) ?? vertex;
    for (const face of plane) faces[face] = mesh.faces[face]!.map((vertex) => ringed(1, vertex));
    for (const [from, to] of rim) {
      faces.push([from, to, ringed(0, to), ringed(0, from)]);
      // The second ring keeps the unevenness away from where the surface will be round.
      faces.push([ringed(0, from), ringed(0, to), ringed(1, to), ringed(1, from)]);
    }
  }
  return new PolyMesh(verts, faces);
}

/** Whether the rim already meets quads only, one at each corner and two elsewhere. */
function isEven(mesh: PolyMesh, plane: ReadonlySet<number>, rim: ReadonlyMap<number, number>): boolean {
  const counts = new Map<number, number>();
  for (const face of plane) {
    const corners = mesh.faces[face]!;
    if (corners.length !== 4) return false;
    for (const corner of corners) counts.set(corner, (counts.get(corner) ?? 0) + 1);
  }
  const along = (from: number, to: number) => unit(subtract(mesh.verts[to]!, mesh.verts[from]!));
  return [...rim].every(([before, vertex]) => {
    const isCorner = dot(along(before, vertex), along(vertex, rim.get(vertex)!)) < CORNER;
    return counts.get(vertex) === (isCorner ? 1 : 2);
  });
}

/** The rim's vertices moved into the plane, as far as its faces allow. */
function innerRim(
  { verts, faces }: PolyMesh,
  plane: ReadonlySet<number>,
  rim: ReadonlyMap<number, number>,
  normal: Vec3,
): Map<number, Vec3> | undefined {
  const inwardsOf = (from: number, to: number) => unit(cross(normal, subtract(verts[to]!, verts[from]!)));
  const inwards = new Map<number, Vec3>();
  let around = 0;
  for (const [before, vertex] of rim) {
    const a = inwardsOf(before, vertex);
    const b = inwardsOf(vertex, rim.get(vertex)!);
    // Sharp corners would move far beyond the others.
    inwards.set(vertex, scaled(add(a, b), 1 / Math.max(0.3, 1 + dot(a, b))));
    around += length(subtract(verts[vertex]!, verts[before]!));
  }
  const areaOf = (points: readonly Vec3[]) =>
    points.reduce((area, point, i) => area + dot(cross(point, points[(i + 1) % points.length]!), normal) / 2, 0);
  const polygons = [...plane].map((face) => faces[face]!);
  const area = polygons.reduce((total, face) => total + areaOf(face.map((vertex) => verts[vertex]!)), 0);

  for (let distance = area / around, tries = 0; tries < 5; distance /= 2, tries++) {
    const inner = new Map([...inwards].map(([vertex, way]) => [vertex, add(verts[vertex]!, scaled(way, distance))]));
    const moved = (vertex: number) => inner.get(vertex) ?? verts[vertex]!;
    const isSound =
      polygons.every((face) => areaOf(face.map(moved)) > 0) &&
      [...rim].every(([from, to]) => dot(subtract(moved(to), moved(from)), subtract(verts[to]!, verts[from]!)) > 0);
    if (isSound) return inner;
  }
  return undefined;
}

function withRingedTips(mesh: PolyMesh): PolyMesh {
  const around = mesh.verts.map((): number[] => []);
  mesh.faces.forEach((face, index) => {
    for (const corner of face) around[corner]!.push(index);
  });
  const verts = [...mesh.verts];
  const ringed = new Map<number, Face[]>();
  around.forEach((faces, tip) => {
    const isTip =
      faces.length > MOST_AROUND_VERTEX && faces.every((face) => mesh.faces[face]!.length === 3 && !ringed.has(face));
    if (!isTip) return;
    const middles = new Map<number, number>();
    const middleTo = (corner: number) => {
      const middle = middles.get(corner) ?? verts.push(between(mesh.verts[tip]!, mesh.verts[corner]!, 0.5)) - 1;
      middles.set(corner, middle);
      return middle;
    };
    for (const index of faces) {
      const face = mesh.faces[index]!;
      const start = face.indexOf(tip);
      const [from, to] = [face[(start + 1) % 3]!, face[(start + 2) % 3]!];
      ringed.set(index, [
        [from, to, middleTo(to), middleTo(from)],
        [tip, middleTo(from), middleTo(to)],
      ]);
    }
  });
  return new PolyMesh(
    verts,
    mesh.faces.flatMap((face, index) => ringed.get(index) ?? [face]),
  );
}
