export type DocumentCounters = Readonly<Record<string, number>>;

/** The next number under a prefix, such as NA-2026-001, and the counters to keep. Every year begins at 1. */
export function nextDocNumber(
  counters: DocumentCounters = {},
  prefix: string,
  date = new Date(),
): { number: string; counters: DocumentCounters } {
  const series = `${prefix}-${date.getFullYear()}`;
  const next = (Number(counters[series]) || 0) + 1;
  return { number: `${series}-${String(next).padStart(3, "0")}`, counters: { ...counters, [series]: next } };
}
