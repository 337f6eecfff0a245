/** The different rows of a table, numbered in the order in which they first appear. */
export interface DistinctRows {
  /** For every row of the table, the number of its value. */
  readonly numberOf: Uint32Array;
  /** For every number, the first row that has this value. */
  readonly firstRow: Uint32Array;
}

/**
 * Finds equal rows in a flat table of whole numbers. Corners snapped to a grid weld into vertices this way, and pairs of
 * vertices into edges. One array serves as the hash table: a text key for each row takes four times as long.
 */
export function distinctRows(table: Float64Array, width: number): DistinctRows {
  const rows = table.length / width;
  const numberOf = new Uint32Array(rows);
  const firstRow = new Uint32Array(rows);
  const mask = 2 ** Math.ceil(Math.log2(2 * rows + 1)) - 1;
  const slots = new Int32Array(mask + 1).fill(-1);
  let count = 0;
  for (let row = 0; row < rows; row++) {
    let slot = hashOfRow(table, row, width) & mask;
    while (slots[slot]! >= 0 && !sameRow(table, firstRow[slots[slot]!]!, row, width)) slot = (slot + 1) & mask;
    if (slots[slot]! < 0) {
      slots[slot] = count;
      firstRow[count++] = row;
    }
    numberOf[row] = slots[slot]!;
  }
  return { numberOf, firstRow: firstRow.subarray(0, count) };
}

/** A millionth of a millimetre: a corner that two triangles computed apart from each other is one corner in a file. */
export const FILE_CELL = 1e-6;

/** Coordinates in whole cells of a grid, halves rounded up: points with the same three numbers count as one. */
export function snapToGrid(positions: ArrayLike<number>, cell: number): Float64Array {
  const snapped = new Float64Array(positions.length);
  for (let i = 0; i < snapped.length; i++) snapped[i] = Math.round(positions[i]! / cell);
  return snapped;
}

interface WeldedTriangles {
  /** Three vertices for each triangle that is left. */
  readonly index: Uint32Array;
  /** For every vertex, the first corner that fell on it. */
  readonly firstCorner: Uint32Array;
}

/** Joins the corners of loose triangles that share a cell of the grid, and drops the triangles that collapse. */
export function weldTriangles(positions: ArrayLike<number>, cell: number): WeldedTriangles {
  const { numberOf, firstRow } = distinctRows(snapToGrid(positions, cell), 3);
  let kept = 0;
  for (let i = 0; i < numberOf.length; i += 3) {
    const a = numberOf[i]!;
    const b = numberOf[i + 1]!;
    const c = numberOf[i + 2]!;
    if (a === b || b === c || c === a) continue;
    numberOf[kept++] = a;
    numberOf[kept++] = b;
    numberOf[kept++] = c;
  }
  return { index: numberOf.slice(0, kept), firstCorner: firstRow };
}

/** The side, or the corner, that follows in the same triangle. */
export const nextSide = (side: number): number => (side % 3 === 2 ? side - 2 : side + 1);

/** The edges of triangles. Their sides are the rows: 0 and 1, 1 and 2, 2 and 0 of every three vertices in turn. */
export function edgesOfTriangles(index: ArrayLike<number>): DistinctRows {
  const ends = new Float64Array(index.length * 2);
  for (let side = 0; side < index.length; side++) {
    const from = index[side]!;
    const to = index[nextSide(side)]!;
    ends[2 * side] = Math.min(from, to);
    ends[2 * side + 1] = Math.max(from, to);
  }
  return distinctRows(ends, 2);
}

function hashOfRow(table: Float64Array, row: number, width: number): number {
  let hash = 0;
  for (let i = row * width; i < (row + 1) * width; i++) {
    hash = Math.imul(hash ^ table[i]!, 0x9e3779b1);
    hash ^= hash >>> 15;
  }
  return hash;
}

function sameRow(table: Float64Array, a: number, b: number, width: number): boolean {
  for (let i = 0; i < width; i++) if (table[a * width + i] !== table[b * width + i]) return false;
  return true;
}
