/** What a project and its parts may hold: the same for the store, the editor and every tool that adds to them. */

export const MAX_BODIES = 200;
/** Coloured faces of one part. */
export const MAX_PAINTED = 10_000;
/** How far from the middle of the bed something may stand, in mm. */
export const FARTHEST = 5000;
export const MAX_MESH_TRIANGLES = 200_000;
export const MAX_PROJECT_TRIANGLES = 300_000;
export const MAX_PROJECT_BYTES = 32_000_000;
export const MAX_STL_BYTES = 25_000_000;
/** Earlier states that are kept with a project. */
export const MOST_VERSIONS = 8;

/** Of an SVG or DXF file whose outline is read. */
export const MAX_OUTLINE_BYTES = 10_000_000;
