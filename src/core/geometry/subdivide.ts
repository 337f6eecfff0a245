/*
 * Splits the faces of a mesh into quads and smooths it, changing the mesh it is given and
 * returning that same object. Face and edge points are worked out from the old vertices, the quads
 * refer to them by number, and the new lists replace the old ones only at the end.
 */
import { Refusal } from "../model/refusal.ts";
import type { Vec3 } from "../model/types.ts";
import { type Edge, edgeKey, edgeMap, type Face, faceCenter, MAX_FACES, type PolyMesh } from "./poly-mesh.ts";
import { withRings } from "./rings.ts";
import { add, between, mean, scaled, sum } from "./vectors.ts";

/** One level of Catmull–Clark: every face becomes one quad for each of its corners, and the surface rounds off. */
export function subdivide(mesh: PolyMesh): PolyMesh {
  // Each corner yields one quad, so the corner count is the coming face count: a cube's 6 × 4
  // corners give 24. The plain mesh serves when the one from `withRings` would exceed the limit.
  const finest = [withRings(mesh), mesh].find(({ faces }) => corners(faces) <= MAX_FACES);
  if (!finest) throw new Refusal(`Vyhlazení by překročilo ${MAX_FACES} ploch.`);
  Object.assign(mesh, finest);

  const edges = edgeMap(mesh);
  const facePoints = mesh.faces.map((_, face) => faceCenter(mesh, face));
  const edgePoints = [...edges.values()].map((edge) => edgePoint(mesh, edge, facePoints));

  const firstFacePoint = mesh.verts.length;
  // The numbering must match the order in which `mesh.verts` is joined below: a cube keeps 0 to 7,
  // its face points start at 8 and its edge points at 14.
  const firstEdgePoint = firstFacePoint + facePoints.length;
  const edgePointOf = new Map([...edges.keys()].map((key, index) => [key, firstEdgePoint + index]));
  const quads = mesh.faces.flatMap((face, index) =>
    face.map((corner, i): Face => {
      const next = face[(i + 1) % face.length]!;
      const previous = face.at(i - 1)!;
      return [
        corner,
        edgePointOf.get(edgeKey(corner, next))!,
        firstFacePoint + index,
        edgePointOf.get(edgeKey(previous, corner))!,
      ];
    }),
  );
  mesh.verts = [...smoothedVerts(mesh, edges.values(), facePoints), ...facePoints, ...edgePoints];
  mesh.faces = quads;
  return mesh;
}

const corners = (faces: readonly Face[]): number => faces.reduce((count, face) => count + face.length, 0);

function edgePoint({ verts }: PolyMesh, { a, b, faces }: Edge, facePoints: readonly Vec3[]): Vec3 {
  const ends = [verts[a]!, verts[b]!];
  return mean(faces.length === 2 ? [...ends, ...faces.map((face) => facePoints[face]!)] : ends);
}

function smoothedVerts(mesh: PolyMesh, edges: Iterable<Edge>, facePoints: readonly Vec3[]): Vec3[] {
  const around = mesh.verts.map(() => ({ faces: [] as Vec3[], edges: [] as Vec3[], border: [] as Vec3[] }));
  mesh.faces.forEach((face, index) => {
    for (const corner of face) around[corner]!.faces.push(facePoints[index]!);
  });
  for (const { a, b, faces } of edges) {
    const middle = between(mesh.verts[a]!, mesh.verts[b]!, 0.5);
    for (const end of [around[a]!, around[b]!]) {
      end.edges.push(middle);
      if (faces.length < 2) end.border.push(middle);
    }
  }
  return mesh.verts.map((point, vertex) => {
    const { faces, edges, border } = around[vertex]!;
    // An open border is rounded along itself, so that it does not shrink towards the surface.
    if (border.length === 2) return scaled(add(sum(border), scaled(point, 2)), 1 / 4);
    const count = faces.length;
    // Without exactly two border edges there is no single line to round along, so the vertex stays
    // put, as does one with fewer than three faces, whose own weight would be negative.
    if (border.length || count < 3) return point;
    // With four faces this is (face mean + 2 × edge mean + point) / 4.
    return scaled(add(add(mean(faces), scaled(mean(edges), 2)), scaled(point, count - 3)), 1 / count);
  });
}
