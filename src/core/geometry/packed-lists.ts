/** Many short lists of numbers, packed end to end: list n runs from `start[n]` up to `start[n + 1]`. */
export interface PackedLists {
  readonly start: Uint32Array;
  readonly items: Uint32Array;
}

/** Puts every row into the list that it names, as `itemOf` the row. */
export function packLists(listOfRow: ArrayLike<number>, lists: number, itemOf: (row: number) => number): PackedLists {
  const start = new Uint32Array(lists + 1);
  for (let row = 0; row < listOfRow.length; row++) start[listOfRow[row]! + 1]!++;
  for (let list = 0; list < lists; list++) start[list + 1]! += start[list]!;
  const next = start.slice();
  const items = new Uint32Array(listOfRow.length);
  for (let row = 0; row < listOfRow.length; row++) items[next[listOfRow[row]!]!++] = itemOf(row);
  return { start, items };
}
