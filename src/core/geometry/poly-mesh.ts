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

/** The edge of an area: sides that two of its faces share run once each way and cancel out. */
export function rimOf(area: Iterable<Face>): (readonly [from: number, to: number])[] {
  const rim = new Map<EdgeKey, readonly [number, number]>();
  for (const face of area) {
    for (const [from, to] of sides(face)) if (!rim.delete(`${to}_${from}`)) rim.set(`${from}_${to}`, [from, to]);
  }
  return [...rim.values()];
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

/** The net of edges for those who only draw or count it: many times as quick as `edgeMap`. */
interface Wire {
  /** The two vertices of every edge in turn. */
  readonly ends: Uint32Array;
  /** Whether the faces enclose a solid: along every edge two of them meet, and they run along it in opposite ways. */
  readonly isClosed: boolean;
}

export function wireOf({ faces }: PolyMesh): Wire {
  const count = faces.reduce((sum, face) => sum + face.length, 0);
  const table = new Float64Array(2 * count);
  const ways = new Int8Array(count);
  let side = 0;
  for (const face of faces) {
    let from = face[face.length - 1]!;
    for (const to of face) {
      table[2 * side] = Math.min(from, to);
      table[2 * side + 1] = Math.max(from, to);
      ways[side++] = from < to ? 1 : -1;
      from = to;
    }
  }
  const { numberOf, firstRow } = distinctRows(table, 2);
  const uses = new Uint8Array(firstRow.length);
  const balance = new Int8Array(firstRow.length);
  numberOf.forEach((edge, row) => {
    uses[edge] = Math.min(3, uses[edge]! + 1);
    balance[edge]! += ways[row]!;
  });
  const ends = Uint32Array.from({ length: 2 * firstRow.length }, (_, i) => table[2 * firstRow[i >> 1]! + (i & 1)]!);
  return { ends, isClosed: uses.every((times, edge) => times === 2 && !balance[edge]) };
}

export const isClosed = (mesh: PolyMesh): boolean => wireOf(mesh).isClosed;

/**
 * For every vertex its mirror image across X = 0, or −1. Faces that were only just lifted still lie on their walls: of
 * several vertices in one place, a chosen one is meant.
 */
export function mirrorPartners(mesh: PolyMesh, chosen: Iterable<number> = [], tolerance = 0.0001): number[] {
  const count = mesh.verts.length;
  const places = new Float64Array(6 * count);
  mesh.verts.forEach(([x, y, z], vertex) => {
    places.set([x, y, z], 3 * vertex);
    places.set([-x, y, z], 3 * (count + vertex));
  });
  const { numberOf, firstRow } = distinctRows(snapToGrid(places, tolerance), 3);
  const vertexAt = new Int32Array(firstRow.length).fill(-1);
  for (const vertex of [...mesh.verts.keys(), ...chosen]) vertexAt[numberOf[vertex]!] = vertex;
  return Array.from({ length: count }, (_, vertex) => vertexAt[numberOf[count + vertex]!]!);
}
