import { BufferAttribute, BufferGeometry, Color } from "three";
import { distinctRows, snapToGrid } from "../../core/geometry/distinct-rows.ts";
import type { Body, CadResult } from "../../core/model/types.ts";

/** One face-paint key a triangle: "c:" and the index of an exact face, or "m:" and the number of a flat region. */
export type FaceKeys = readonly (string | undefined)[];

/** By the triangles where the surface names their source: a part that was hidden comes back with its regions. */
const known = new WeakMap<object, FaceKeys>();

/** The keys of a displayed surface, which is either the body's own or that of its exact result. */
export function faceKeys(surface: BufferGeometry, result?: CadResult): FaceKeys {
  const source: object = surface.userData.source ?? surface;
  const keys = known.get(source) ?? (result ? exactFaceKeys(surface, result) : meshRegions(surface));
  known.set(source, keys);
  return keys;
}

const cornerCount = (surface: BufferGeometry) => surface.index?.count ?? surface.getAttribute("position").count;

function exactFaceKeys(surface: BufferGeometry, result: CadResult): FaceKeys {
  const keys = new Array<string | undefined>(cornerCount(surface) / 3);
  const indexOf = new Map(result.faces.map((face) => [face.id, face.index]));
  for (const { start, count, faceId } of result.mesh.faceGroups) {
    const index = indexOf.get(faceId);
    if (index !== undefined) keys.fill(`c:${index}`, start / 3, (start + count) / 3);
  }
  return keys;
}

/** Corners meet when they agree to this, in the surface's own coordinates. */
const WELD = 1e-6;
/** Neighbours whose normals differ by more than a quarter of a degree are different faces. */
const FLAT = 0.99999;

/** Connected flat regions; each is named after its first triangle. */
export function meshRegions(surface: BufferGeometry): FaceKeys {
  const corners = cornersOf(surface);
  const triangles = corners.length / 9;
  const normals = flatNormals(corners);
  const vertex = distinctRows(snapToGrid(corners, WELD), 3).numberOf;
  const edge = distinctRows(edgesOf(vertex), 2);
  const parent = Uint32Array.from({ length: triangles }, (_, triangle) => triangle);
  const root = (triangle: number) => {
    let at = triangle;
    while (parent[at] !== at) {
      parent[at] = parent[parent[at]!]!;
      at = parent[at]!;
    }
    return at;
  };
  for (let side = 0; side < triangles * 3; side++) {
    // A third triangle on the same edge is compared with the first one only.
    const own = Math.floor(side / 3);
    const first = Math.floor(edge.firstRow[edge.numberOf[side]!]! / 3);
    if (own === first || dot(normals, own, first) <= FLAT) continue;
    const [x, y] = [root(own), root(first)];
    parent[Math.max(x, y)] = Math.min(x, y);
  }
  const names = new Map<number, string>();
  return Array.from(parent, (_, triangle) => {
    const region = root(triangle);
    if (!names.has(region)) names.set(region, `m:${region}`);
    return names.get(region);
  });
}

/** Nine coordinates a triangle, whether the surface has an index or not. */
function cornersOf(surface: BufferGeometry): Float32Array {
  const flat = surface.index ? surface.toNonIndexed() : surface;
  return flat.getAttribute("position").array as Float32Array;
}

function edgesOf(vertex: Uint32Array): Float64Array {
  const edges = new Float64Array(vertex.length * 2);
  for (let corner = 0; corner < vertex.length; corner++) {
    const from = vertex[corner]!;
    const to = vertex[corner % 3 === 2 ? corner - 2 : corner + 1]!;
    edges[corner * 2] = Math.min(from, to);
    edges[corner * 2 + 1] = Math.max(from, to);
  }
  return edges;
}

/** Unit normals; a degenerate triangle gets none and so joins nothing. */
function flatNormals(corners: Float32Array): Float64Array {
  const normals = new Float64Array(corners.length / 3);
  const side = (from: number, to: number, axis: number) => corners[to + axis]! - corners[from + axis]!;
  for (let a = 0, n = 0; a < corners.length; a += 9, n += 3) {
    const [b, c] = [a + 3, a + 6];
    const x = side(a, b, 1) * side(a, c, 2) - side(a, b, 2) * side(a, c, 1);
    const y = side(a, b, 2) * side(a, c, 0) - side(a, b, 0) * side(a, c, 2);
    const z = side(a, b, 0) * side(a, c, 1) - side(a, b, 1) * side(a, c, 0);
    const length = Math.sqrt(x * x + y * y + z * z) || 1;
    normals[n] = x / length;
    normals[n + 1] = y / length;
    normals[n + 2] = z / length;
  }
  return normals;
}

function dot(vectors: Float64Array, a: number, b: number): number {
  let sum = 0;
  for (let axis = 0; axis < 3; axis++) sum += vectors[a * 3 + axis]! * vectors[b * 3 + axis]!;
  return sum;
}

/** The surface with the colours of the body's painted faces; its corners stay shared with the surface where they can. */
export function colorGeometry(surface: BufferGeometry, body: Body, keys: FaceKeys): BufferGeometry {
  const painted = surface.index ? surface.toNonIndexed() : new BufferGeometry();
  if (!surface.index) {
    for (const [name, attribute] of Object.entries(surface.attributes)) painted.setAttribute(name, attribute);
  }
  const paints = new Map(Object.entries(body.faceColors ?? {}));
  const rgb = new Map<string, number[]>();
  const colors = new Float32Array(keys.length * 9);
  keys.forEach((key, triangle) => {
    const text = (key && paints.get(key)) || body.color;
    const color = rgb.get(text) ?? new Color(text).toArray();
    rgb.set(text, color);
    for (let corner = 0; corner < 3; corner++) colors.set(color, triangle * 9 + corner * 3);
  });
  painted.setAttribute("color", new BufferAttribute(colors, 3));
  return painted;
}
