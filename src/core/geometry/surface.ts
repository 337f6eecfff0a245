import { AXES, perAxis } from "../model/axes.ts";
import type { Vec3 } from "../model/types.ts";
import { mean, subtract } from "./vectors.ts";

/**
 * A surface as plain arrays: three numbers a vertex, and a normal for each. Without an index every three vertices are
 * one triangle; seen from outside, its corners run counter-clockwise.
 */
export interface Surface {
  readonly positions: Float32Array;
  readonly normals: Float32Array;
  readonly index?: Uint16Array | Uint32Array;
  /** Stands several times in a row, each a step further. Twenty copies of a large mesh are drawn, but never kept. */
  readonly row?: { readonly count: number; readonly step: Vec3 };
}

/** The vectors that an index names, one after the other: a vertex for each corner of a triangle. */
export function spread(vectors: Float32Array, index: Uint16Array | Uint32Array): Float32Array<ArrayBuffer> {
  const list = new Float32Array(index.length * 3);
  for (let i = 0; i < index.length; i++) {
    for (let axis = 0; axis < 3; axis++) list[i * 3 + axis] = vectors[index[i]! * 3 + axis]!;
  }
  return list;
}

/** The vectors `count` times over, each time a step further. */
export function repeated(vectors: Float32Array, count = 1, [dx, dy, dz]: Vec3 = [0, 0, 0]): Float32Array {
  const all = new Float32Array(vectors.length * count);
  all.set(vectors);
  for (let copy = 1, to = vectors.length; copy < count; copy++) {
    for (let i = 0; i < vectors.length; i += 3, to += 3) {
      all[to] = vectors[i]! + copy * dx;
      all[to + 1] = vectors[i + 1]! + copy * dy;
      all[to + 2] = vectors[i + 2]! + copy * dz;
    }
  }
  return all;
}

export interface Extent {
  readonly min: Vec3;
  readonly max: Vec3;
  readonly size: Vec3;
  readonly center: Vec3;
}

/** The box around coordinates that stand three by three. */
export function extentOf(coordinates: ArrayLike<number>): Extent {
  const ranges = AXES.map((axis) => rangeOf(coordinates, axis));
  const [min, max] = [perAxis((axis) => ranges[axis]![0]), perAxis((axis) => ranges[axis]![1])];
  return { min, max, size: subtract(max, min), center: mean([min, max]) };
}

export function rangeOf(coordinates: ArrayLike<number>, axis: number): [least: number, most: number] {
  let [least, most] = [Infinity, -Infinity];
  for (let i = axis; i < coordinates.length; i += 3) {
    least = Math.min(least, coordinates[i]!);
    most = Math.max(most, coordinates[i]!);
  }
  return [least, most];
}

/** The places of these vertices one after the other, three numbers each. */
export function coordinatesOf(points: readonly Vec3[], vertices: ArrayLike<number>): Float32Array {
  const coordinates = new Float32Array(vertices.length * 3);
  for (let i = 0; i < vertices.length; i++) {
    const point = points[vertices[i]!]!;
    coordinates[3 * i] = point[0];
    coordinates[3 * i + 1] = point[1];
    coordinates[3 * i + 2] = point[2];
  }
  return coordinates;
}
