/** What can be seen of a part from above, as a shape that can be filled in a moment. */
import { extentOf } from "../../core/geometry/surface.ts";

/** Triangles as the renderer has them: three numbers a vertex, and three vertices a triangle. */
export interface SeenTriangles {
  readonly positions: ArrayLike<number>;
  /** Without it every three vertices are one triangle. */
  readonly index: ArrayLike<number> | undefined;
}

/** A piece of the shape: from (x, z) on, `width` to the right and `height` down. */
type Strip = readonly [x: number, z: number, width: number, height: number];

/** Rows and columns over the whole shape: finer than any screen shows it. */
const CELLS = 720;

/**
 * The ground under all triangles that look up, in strips. A drawing of a hundred thousand triangles would take longer
 * than the hand that moves a hole over it may wait.
 */
export function footprintStrips({ positions, index }: SeenTriangles): Strip[] {
  const { min, size } = extentOf(positions);
  const [left, , back] = min;
  const [width, height] = [size[0] / CELLS, size[2] / CELLS];
  if (!(width > 0 && height > 0)) return [];
  const covered = new Uint8Array((CELLS + 1) * (CELLS + 1));
  const corners = index?.length ?? positions.length / 3;
  for (let i = 0; i < corners; i += 3) {
    const [a, b, c] = index ? [3 * index[i]!, 3 * index[i + 1]!, 3 * index[i + 2]!] : [3 * i, 3 * i + 3, 3 * i + 6];
    const [ax, az] = [(positions[a]! - left) / width, (positions[a + 2]! - back) / height];
    const [bx, bz] = [(positions[b]! - left) / width, (positions[b + 2]! - back) / height];
    const [cx, cz] = [(positions[c]! - left) / width, (positions[c + 2]! - back) / height];
    const looksUp = (bz - az) * (cx - ax) > (bx - ax) * (cz - az);
    if (looksUp) cover(covered, ax, az, bx, bz, cx, cz);
  }
  const strips: Strip[] = [];
  for (let row = 0; row <= CELLS; row++) {
    const cells = covered.subarray(row * (CELLS + 1), (row + 1) * (CELLS + 1));
    for (let start = cells.indexOf(1); start >= 0; ) {
      const gap = cells.indexOf(0, start);
      const end = gap < 0 ? cells.length : gap;
      strips.push([left + (start - 0.5) * width, back + (row - 0.5) * height, (end - start) * width, height]);
      start = cells.indexOf(1, end);
    }
  }
  return strips;
}

/** Marks the points of the grid that a triangle lies over, row by row. */
function cover(
  covered: Uint8Array,
  ...[ax, az, bx, bz, cx, cz]: [ax: number, az: number, bx: number, bz: number, cx: number, cz: number]
): void {
  const last = Math.max(az, bz, cz);
  for (let row = Math.ceil(Math.min(az, bz, cz)); row <= last; row++) {
    const ends = [crossing(row, ax, az, bx, bz), crossing(row, bx, bz, cx, cz), crossing(row, cx, cz, ax, az)];
    const met = ends.filter((at) => !Number.isNaN(at));
    const from = Math.ceil(Math.min(...met));
    const to = Math.floor(Math.max(...met));
    if (from <= to) covered.fill(1, row * (CELLS + 1) + from, row * (CELLS + 1) + to + 1);
  }
}

/** Where a side crosses a row; NaN where it doesn't, or runs along it between two others that do. */
const crossing = (row: number, x: number, z: number, toX: number, toZ: number): number =>
  z === toZ || row < Math.min(z, toZ) || row > Math.max(z, toZ) ? Number.NaN : x + ((row - z) / (toZ - z)) * (toX - x);
