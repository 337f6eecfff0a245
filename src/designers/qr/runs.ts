/** Dark modules or inked pixels side by side: the row from the top, the first column, and the one after the last. */
export type Run = readonly [row: number, from: number, to: number];

/** A caption as pixels, cut to its ink. */
export interface CaptionBitmap {
  readonly w: number;
  readonly h: number;
  readonly runs: readonly Run[];
}

export function runsOf(rows: readonly (readonly boolean[])[]): Run[] {
  return rows.flatMap((row, y) =>
    row.flatMap((dark, start): Run[] => {
      if (!dark || row[start - 1]) return [];
      const end = row.indexOf(false, start);
      return [[y, start, end < 0 ? row.length : end]];
    }),
  );
}

/** Undefined when no pixel is inked. */
export function captionBitmap(rows: readonly (readonly boolean[])[]): CaptionBitmap | undefined {
  const runs = runsOf(rows);
  const [first, last] = [runs[0], runs.at(-1)];
  if (!first || !last) return undefined;
  const top = first[0];
  const left = Math.min(...runs.map(([, from]) => from));
  const right = Math.max(...runs.map(([, , to]) => to));
  return {
    w: right - left,
    h: last[0] - top + 1,
    runs: runs.map(([row, from, to]): Run => [row - top, from - left, to - left]),
  };
}
