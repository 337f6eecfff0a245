/** The flat sides of a part, whose faces may lie in many pieces. */
import type { Vec3 } from "../model/types.ts";
import {
  type Edge,
  type EdgeKey,
  edgeKey,
  edgeMap,
  endsOfKey,
  type Face,
  PolyMesh,
  polygonNormal,
  rimOf,
  sides,
} from "./poly-mesh.ts";
import { dot } from "./vectors.ts";

/** Unit normals that agree this well lie in one plane. */
const COPLANAR = 0.9999;

/** Faces that lie in one plane and hang together. */
export function planes(mesh: PolyMesh): { plane: Set<number>; normal: Vec3 }[] {
  const edges = edgeMap(mesh);
  const normals = mesh.faces.map((face) => polygonNormal(mesh.verts, face));
  const seen = new Uint8Array(mesh.faces.length);
  return mesh.faces.flatMap((_, first) => {
    if (seen[first]) return [];
    const normal = normals[first]!;
    const plane = new Set([first]);
    // A set goes on to what is added to it meanwhile.
    for (const face of plane) {
      seen[face] = 1;
      for (const neighbour of neighbours(edges, face, mesh.faces[face]!)) {
        if (!seen[neighbour] && dot(normals[neighbour]!, normal) > COPLANAR) plane.add(neighbour);
      }
    }
    return plane.size > 1 ? [{ plane, normal }] : [];
  });
}

const neighbours = (edges: ReadonlyMap<string, Edge>, face: number, corners: Face): number[] =>
  [...sides(corners)].flatMap(([from, to]) => {
    const { faces } = edges.get(edgeKey(from, to))!;
    return faces.length === 2 ? faces.filter((other) => other !== face) : [];
  });

/** From each vertex of the outline to the next one, holes included; none where two outlines touch. */
export function outlineOf(mesh: PolyMesh, plane: ReadonlySet<number>): Map<number, number> | undefined {
  const outline = rimOf([...plane].map((face) => mesh.faces[face]!));
  const rim = new Map(outline);
  return rim.size === outline.length ? rim : undefined;
}

/** The same solid, where every flat side that one of these edges touches is a single face, unless it has holes. */
export function withWholeSides(mesh: PolyMesh, touching: readonly EdgeKey[]): PolyMesh {
  const edges = edgeMap(mesh);
  const beside = touching.map((key) => edges.get(key)?.faces ?? []);
  const corners = new Set(touching.flatMap(endsOfKey));
  const faces: (Face | undefined)[] = [...mesh.faces];
  for (const { plane } of planes(mesh)) {
    const rim = outlineOf(mesh, plane);
    if (!rim || beside.some((both) => both.every((face) => plane.has(face)))) continue;
    const side = [...rim.keys()].slice(0, 1);
    while (side.length < rim.size && rim.get(side.at(-1)!) !== side[0]) side.push(rim.get(side.at(-1)!)!);
    if (side.length < rim.size || !side.some((vertex) => corners.has(vertex))) continue;
    for (const face of plane) faces[face] = undefined;
    faces.push(side);
  }
  return new PolyMesh(
    mesh.verts,
    faces.filter((face) => face !== undefined),
  );
}
