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

/** Coordinates in whole cells of a grid, halves rounded up: points with the same three numbers count as one. */
export function snapToGrid(positions: ArrayLike<number>, cell: number): Float64Array {
  const snapped = new Float64Array(positions.length);
  for (let i = 0; i < snapped.length; i++) snapped[i] = Math.round(positions[i]! / cell);
  return snapped;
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
