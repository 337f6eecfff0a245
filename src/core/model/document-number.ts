/** How the documents of a workshop are numbered: in a series for each prefix and year, without repeating. */
import { isRecord, isWholeWithin } from "./checks.ts";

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

/** What either of two devices has given out; the first counters themselves when the others know nothing more. */
export function highestNumbers(counters: DocumentCounters, others: DocumentCounters): DocumentCounters {
  const more = Object.entries(others).filter(([series, value]) => value > (counters[series] ?? 0));
  return more.length ? { ...counters, ...Object.fromEntries(more) } : counters;
}

/** Counters from another device. */
export const soundCounters = (value: unknown): DocumentCounters =>
  isRecord(value)
    ? Object.fromEntries(
        Object.entries(value).filter((entry): entry is [string, number] => isWholeWithin(entry[1], 1, 999_999)),
      )
    : {};
