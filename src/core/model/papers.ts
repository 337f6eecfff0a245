/**
 * The workshop's business documents by their numbers. Counters tell which number is free; here it shows whether two documents
 * have got the same one, on two devices or in two windows.
 */
import { isRecord } from "./checks.ts";

/** The record with all of them. */
export const PAPERS = "x:papers";

export interface Paper {
  readonly number: string;
  /** When it took its number. */
  readonly at: string;
  /** Somebody has typed the number: it isn't exchanged for another one without a word. */
  readonly isTyped?: boolean;
  /** Once it has left the house: for whom, on which day, and a hash of what it said. */
  readonly issued?: { readonly to: string; readonly on: string; readonly said: string };
  /** The order that it was made from. */
  readonly quoteId?: number | undefined;
}

/** By an id that each document keeps for its life. */
export type Papers = Readonly<Record<string, Paper>>;

/** The counters know all older ones, too. */
const MOST = 500;

export function latestPapers(papers: Papers): Papers {
  const entries = Object.entries(papers);
  if (entries.length <= MOST) return papers;
  return Object.fromEntries(entries.toSorted(([, one], [, other]) => (one.at < other.at ? 1 : -1)).slice(0, MOST));
}

/** The register as another device or a backup has it. */
export function soundPapers(value: unknown): Papers {
  const isPaper = (paper: unknown): paper is Paper =>
    isRecord(paper) &&
    typeof paper.number === "string" &&
    typeof paper.at === "string" &&
    (paper.issued === undefined || (isRecord(paper.issued) && typeof paper.issued.to === "string"));
  const entries = isRecord(value) ? Object.entries(value) : [];
  return Object.fromEntries(entries.filter((entry): entry is [string, Paper] => isPaper(entry[1])));
}

/**
 * What is known in either place. What has left the house in one of them has. A number that only one has changed since both had
 * the paper in `common` is the new one.
 */
export function allPapers(papers: Papers, others: Papers, common: Papers = {}): Papers {
  const more = Object.entries(others).filter(([id, { number, issued }]) => {
    const [known, before] = [papers[id], common[id]];
    if (!known || Boolean(issued) !== Boolean(known.issued)) return !known || issued;
    return before && known.number === before.number && number !== before.number;
  });
  return more.length ? { ...papers, ...Object.fromEntries(more) } : papers;
}

/** The other document that a number belongs to: one that has left the house before one that hasn't, then the earlier one. */
export function holderOf(papers: Papers, number: string, id: string): Paper | undefined {
  const rank = (holder: string, { issued, at }: Paper) => `${issued ? 0 : 1} ${at} ${holder}`;
  const [first] = Object.entries(papers)
    .filter(([, paper]) => paper.number === number)
    .toSorted((one, other) => (rank(...one) < rank(...other) ? -1 : 1));
  return first && first[0] !== id ? first[1] : undefined;
}

/** Older versions noted what was asked for as soon as somebody looked at the request; of the oldest papers nothing is known. */
export function mayBeIssued(papers: Papers, number: string): boolean {
  const known = Object.values(papers).filter((paper) => paper.number === number);
  return !known.length || known.some(({ issued }) => issued);
}

/** The documents that have left the house under a number that another one has, too. */
export function doubledPapers(papers: Papers): [Paper, ...Paper[]][] {
  const issued = Object.values(papers).filter((paper) => paper.issued && paper.number);
  return [...new Set(issued.map(({ number }) => number))]
    .map((number) => issued.filter((paper) => paper.number === number))
    .filter((same): same is [Paper, ...Paper[]] => same.length > 1);
}
