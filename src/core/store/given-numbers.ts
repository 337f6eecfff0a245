/** The numbers of documents that the account's devices have given out. One that was given out once is taken for ever. */
import { type DocumentCounters, highestNumbers, soundCounters } from "../model/document-number.ts";
import { allPapers, latestPapers, type Papers, soundPapers } from "../model/papers.ts";
import { readStored, writeSetting } from "../platform/key-value.ts";
import { DOCUMENT_NUMBERS_ENTRY, PAPERS_ENTRY } from "./shared-settings.ts";

export interface GivenNumbers {
  /** The highest number of each series. */
  readonly counters: DocumentCounters;
  readonly papers: Papers;
}

export const givenNumbers = (): GivenNumbers => ({
  counters: soundCounters(readStored(DOCUMENT_NUMBERS_ENTRY)),
  papers: soundPapers(readStored(PAPERS_ENTRY)),
});

/** The counters never go back. False when the device refuses to keep the numbers. */
export function keepNumbers({ counters, papers }: GivenNumbers): boolean {
  const known = givenNumbers();
  const highest = highestNumbers(known.counters, counters);
  const isCounted = highest === known.counters || writeSetting(DOCUMENT_NUMBERS_ENTRY, JSON.stringify(highest));
  const text = JSON.stringify(latestPapers(papers));
  return (text === JSON.stringify(known.papers) || writeSetting(PAPERS_ENTRY, text)) && isCounted;
}

/** Numbers from a backup: what was given out since stays so, too. */
export function addNumbers({ counters, papers }: GivenNumbers): boolean {
  return keepNumbers({ counters, papers: allPapers(givenNumbers().papers, papers) });
}
