/** What the page says first when it has begun anew because an account has come or gone. */
import type { MergeNote } from "../../core/screens/merge-notes.ts";

export interface FirstWords {
  /** What the account panel and the login screen say. */
  readonly status?: string;
  readonly toast?: string;
  /** After a login. */
  readonly login?: {
    /** The account was made with it. */
    readonly isFresh: boolean;
    /** What of the records of the person before could not be joined. */
    readonly notes: readonly MergeNote[];
  };
}

/** Of this window only, and until it is read. */
const ENTRY = "zelvorn-first-words";

export function leaveWords(words: FirstWords): void {
  try {
    sessionStorage.setItem(ENTRY, JSON.stringify(words));
  } catch {
    // The account has changed all the same.
  }
}

export function takeWords(): FirstWords {
  try {
    const words = JSON.parse(sessionStorage.getItem(ENTRY) ?? "{}") as FirstWords;
    sessionStorage.removeItem(ENTRY);
    return words;
  } catch {
    return {};
  }
}
