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

/** The counters once this number is on a document: somebody may have typed it. */
export function withNumber(counters: DocumentCounters = {}, number = ""): DocumentCounters {
  const [, series = "", value] = /^(.+-\d{4})-(\d{1,6})$/.exec(number) ?? [];
  return Number(value) > (Number(counters[series]) || 0) ? { ...counters, [series]: Number(value) } : counters;
}
