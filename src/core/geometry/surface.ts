/**
 * A surface as plain arrays: three numbers a vertex, and a normal for each. Without an index every three vertices are
 * one triangle; seen from outside, its corners run counter-clockwise.
 */
export interface Surface {
  readonly positions: Float32Array;
  readonly normals: Float32Array;
  readonly index?: Uint16Array | Uint32Array;
}

/** The vectors that an index names, one after the other: a vertex for each corner of a triangle. */
export function spread(vectors: Float32Array, index: Uint16Array | Uint32Array): Float32Array {
  const list = new Float32Array(index.length * 3);
  for (let i = 0; i < index.length; i++) {
    for (let axis = 0; axis < 3; axis++) list[i * 3 + axis] = vectors[index[i]! * 3 + axis]!;
  }
  return list;
}

/** The smallest kind of index that can name all vertices: it is copied for every redraw. */
export function packedIndex(index: ArrayLike<number>, vertices: number): Uint16Array | Uint32Array {
  return vertices > 65_535 ? Uint32Array.from(index) : Uint16Array.from(index);
}
