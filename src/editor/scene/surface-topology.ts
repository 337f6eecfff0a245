import type { BufferGeometry } from "three";
import { type DistinctRows, distinctRows, snapToGrid } from "../../core/geometry/distinct-rows.ts";

/** Corners meet when they agree to this, in the surface's own coordinates. */
const WELD = 1e-6;

/** Which triangles of a surface meet along which edges. Side 0 of triangle t is its number 3t, and so on. */
interface Topology {
  readonly triangles: number;
  /** Nine coordinates a triangle, whether the surface has an index or not. */
  readonly corners: Float32Array;
  readonly edge: DistinctRows;
  /** The cosine of the angle between two triangles; 0 when one of them has no area. */
  likeness(a: number, b: number): number;
  isDegenerate(triangle: number): boolean;
}

export function topologyOf(surface: BufferGeometry): Topology {
  const flat = surface.index ? surface.toNonIndexed() : surface;
  const corners = flat.getAttribute("position").array as Float32Array;
  const normals = flatNormals(corners);
  const vertex = distinctRows(snapToGrid(corners, WELD), 3).numberOf;
  return {
    triangles: corners.length / 9,
    corners,
    edge: distinctRows(edgesOf(vertex), 2),
    likeness: (a, b) =>
      normals[a * 3]! * normals[b * 3]! +
      normals[a * 3 + 1]! * normals[b * 3 + 1]! +
      normals[a * 3 + 2]! * normals[b * 3 + 2]!,
    isDegenerate: (triangle) => !normals[triangle * 3] && !normals[triangle * 3 + 1] && !normals[triangle * 3 + 2],
  };
}

/**
 * The edges where a surface bends by at least `degrees`, and those where it ends: six coordinates each. The renderer's own
 * tool does the same with text keys, which takes five times as long on a large mesh.
 */
export function sharpEdges(surface: BufferGeometry, degrees: number): Float32Array {
  const { triangles, corners, edge, likeness, isDegenerate } = topologyOf(surface);
  const limit = Math.cos((degrees / 180) * Math.PI);
  const first = new Int32Array(edge.firstRow.length).fill(-1);
  const isClosed = new Uint8Array(edge.firstRow.length);
  const sharp: number[] = [];
  for (let side = 0; side < triangles * 3; side++) {
    const triangle = Math.floor(side / 3);
    if (isDegenerate(triangle)) continue;
    const number = edge.numberOf[side]!;
    if (first[number] === -1) first[number] = side;
    else if (!isClosed[number]) {
      isClosed[number] = 1;
      if (likeness(triangle, Math.floor(first[number]! / 3)) <= limit) sharp.push(side);
    }
  }
  for (let number = 0; number < first.length; number++) {
    if (first[number] !== -1 && !isClosed[number]) sharp.push(first[number]!);
  }
  const lines = new Float32Array(sharp.length * 6);
  sharp.forEach((side, line) => {
    const next = side % 3 === 2 ? side - 2 : side + 1;
    lines.set(corners.subarray(side * 3, side * 3 + 3), line * 6);
    lines.set(corners.subarray(next * 3, next * 3 + 3), line * 6 + 3);
  });
  return lines;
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
