/**
 * Solves matrix · x = right by elimination and changes both; undefined when there is no single answer. The matrix of a sketch
 * is nearly empty, so only the filled places of a row are worked on.
 */
export function solveLinear(matrix: Float64Array[], right: Float64Array): Float64Array | undefined {
  const size = right.length;
  for (let k = 0; k < size; k++) {
    let pivot = k;
    for (let i = k + 1; i < size; i++) {
      if (Math.abs(matrix[i]![k]!) > Math.abs(matrix[pivot]![k]!)) pivot = i;
    }
    if (Math.abs(matrix[pivot]![k]!) < 1e-14) return undefined;
    [matrix[k], matrix[pivot]] = [matrix[pivot]!, matrix[k]!];
    [right[k], right[pivot]] = [right[pivot]!, right[k]!];

    const row = matrix[k]!;
    const filled: number[] = [];
    for (let j = k; j < size; j++) if (row[j] !== 0) filled.push(j);
    for (let i = k + 1; i < size; i++) {
      const below = matrix[i]!;
      const factor = below[k]! / row[k]!;
      if (factor === 0) continue;
      for (const j of filled) below[j]! -= factor * row[j]!;
      right[i]! -= factor * right[k]!;
    }
  }
  for (let i = size - 1; i >= 0; i--) {
    const row = matrix[i]!;
    for (let j = i + 1; j < size; j++) right[i]! -= row[j]! * right[j]!;
    right[i]! /= row[i]!;
  }
  return right;
}
