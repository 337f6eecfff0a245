import type { Vec3 } from "../model/types.ts";
import { distinctRows, snapToGrid } from "./distinct-rows.ts";
import { mean, unit } from "./vectors.ts";

/** The corners of a polygon as vertex numbers, counter-clockwise seen from outside. */
export type Face = readonly number[];

/**
 * The editable polygon form of a surface. Faces may have any number of corners and need not be convex or quite planar.
 * The two lists change in place; a position or a face in them never does, it is replaced. That makes a clone cheap.
 */
export class PolyMesh {
  verts: Vec3[];
  faces: Face[];

  constructor(verts: Vec3[] = [], faces: Face[] = []) {
    this.verts = verts;
    this.faces = faces;
  }

  clone(): PolyMesh {
    return new PolyMesh([...this.verts], [...this.faces]);
  }
}

/** Most faces that the mesh editor takes and that one subdivision may give. */
export const MAX_FACES = 24_000;

/** The two vertices of an edge, the smaller number first, as "3_17". */
export type EdgeKey = string;

export interface Edge {
  readonly a: number;
  readonly b: number;
  /** The faces along the edge; a face that runs along it twice stands here twice. */
  readonly faces: readonly number[];
}

export type SelectionMode = "vert" | "edge" | "face";

export const edgeKey = (a: number, b: number): EdgeKey => (a < b ? `${a}_${b}` : `${b}_${a}`);

export const endsOfKey = (key: EdgeKey): [number, number] => key.split("_").map(Number) as [number, number];

/** The directed edges around a face, from its first corner on. */
export function* sides(face: Face): Generator<[from: number, to: number]> {
  for (let i = 0; i < face.length; i++) yield [face[i]!, face[(i + 1) % face.length]!];
}

/** Every edge of the mesh, in the order in which its faces first meet them. */
export function edgeMap(mesh: PolyMesh): Map<EdgeKey, Edge> {
  const edges = new Map<EdgeKey, Edge & { faces: number[] }>();
  mesh.faces.forEach((face, index) => {
    for (const [from, to] of sides(face)) {
      const key = edgeKey(from, to);
      const edge = edges.get(key);
      if (edge) edge.faces.push(index);
      else edges.set(key, { a: Math.min(from, to), b: Math.max(from, to), faces: [index] });
    }
  });
  return edges;
}

/** The unit normal of a polygon by Newell's method, which also holds for bent and non-convex ones; zero without an area. */
export function polygonNormal(verts: readonly Vec3[], face: Face): Vec3 {
  let x = 0;
  let y = 0;
  let z = 0;
  let p = verts[face[face.length - 1]!]!;
  for (const corner of face) {
    const q = verts[corner]!;
    x += (p[1] - q[1]) * (p[2] + q[2]);
    y += (p[2] - q[2]) * (p[0] + q[0]);
    z += (p[0] - q[0]) * (p[1] + q[1]);
    p = q;
  }
  return unit([x, y, z]);
}

export const faceNormal = (mesh: PolyMesh, face: number): Vec3 => polygonNormal(mesh.verts, mesh.faces[face]!);

export const faceCenter = (mesh: PolyMesh, face: number): Vec3 => mean(mesh.faces[face]!.map((v) => mesh.verts[v]!));

/** The vertices that a selection covers: it names edges by their keys, vertices and faces by their numbers. */
export function selectionVerts(
  mesh: PolyMesh,
  mode: SelectionMode,
  selection: Iterable<number | EdgeKey>,
): Set<number> {
  const items = [...selection];
  if (mode === "vert") return new Set(items.map(Number));
  if (mode === "edge") return new Set(items.flatMap((key) => endsOfKey(String(key))));
  return new Set(items.flatMap((face) => mesh.faces[Number(face)] ?? []));
}

/** Drops the vertices that no face uses and numbers the others in the order of their first use. */
export function compact(mesh: PolyMesh): PolyMesh {
  const numbers = new Map<number, number>();
  const verts: Vec3[] = [];
  const renumbered = (vertex: number): number => {
    let number = numbers.get(vertex);
    if (number === undefined) {
      number = verts.push(mesh.verts[vertex]!) - 1;
      numbers.set(vertex, number);
    }
    return number;
  };
  mesh.faces = mesh.faces.map((face) => face.map(renumbered));
  mesh.verts = verts;
  return mesh;
}

export function deleteFaces(mesh: PolyMesh, faces: Iterable<number>): PolyMesh {
  const deleted = new Set(faces);
  mesh.faces = mesh.faces.filter((_, index) => !deleted.has(index));
  return compact(mesh);
}

/** Whether the faces enclose a solid: every directed edge occurs once, and so does its reverse. */
export function isClosed(mesh: PolyMesh): boolean {
  const count = mesh.verts.length;
  const directed = new Set<number>();
  for (const face of mesh.faces) {
    for (const [from, to] of sides(face)) {
      const edge = from * count + to;
      if (directed.has(edge)) return false;
      directed.add(edge);
    }
  }
  for (const edge of directed) {
    if (!directed.has((edge % count) * count + Math.floor(edge / count))) return false;
  }
  return true;
}

/** For every vertex its mirror image across X = 0, or −1. */
export function mirrorPartners(mesh: PolyMesh, tolerance = 0.0001): number[] {
  const count = mesh.verts.length;
  const mirrored = mesh.verts.map(([x, y, z]): Vec3 => [-x, y, z]);
  const { numberOf } = distinctRows(snapToGrid([...mesh.verts, ...mirrored].flat(), tolerance), 3);
  const vertexAt = new Map<number, number>();
  for (let vertex = 0; vertex < count; vertex++) vertexAt.set(numberOf[vertex]!, vertex);
  return mirrored.map((_, vertex) => vertexAt.get(numberOf[count + vertex]!) ?? -1);
}
