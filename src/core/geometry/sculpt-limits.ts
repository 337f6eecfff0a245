/** Every dab looks at every vertex, so this bounds its cost. */
export const MAX_SCULPT_TRIANGLES = 60_000;

/** Corners in one cell of this size are one vertex: the seams of displayed shapes must not tear open under a brush. */
export const SCULPT_CELL = 0.001;
