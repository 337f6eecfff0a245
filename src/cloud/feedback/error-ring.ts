/** The last errors, for a problem report: the app has no log file. They last as long as the page and go nowhere by themselves. */
import { withoutTexts } from "./without-texts.ts";

export interface ErrorEntry {
  kind: "error" | "promise" | "console";
  text: string;
  stack: string;
  /** The latest occurrence, in milliseconds. */
  at: number;
  /** Occurrences in a row. */
  count: number;
}

const MAX_ERRORS = 30;
const ring: ErrorEntry[] = [];

export const rememberedErrors = (): readonly ErrorEntry[] => ring;

export function remember(kind: ErrorEntry["kind"], message: unknown, stack = ""): void {
  const text = withoutTexts(String(message)).slice(0, 600);
  if (!text) return;
  const newest = ring.at(-1);
  if (newest?.text === text) {
    newest.count += 1;
    newest.at = Date.now();
    return;
  }
  ring.push({ kind, text, stack: withoutTexts(stack).slice(0, 1500), at: Date.now(), count: 1 });
  if (ring.length > MAX_ERRORS) ring.shift();
}

/** What the words of one message in the browser's error log say. */
export const loggedText = (words: readonly unknown[]): string => words.map(textOf).join(" ");

function textOf(word: unknown): string {
  if (word instanceof Error) return word.message;
  if (typeof word === "string") return word;
  try {
    return JSON.stringify(word) ?? String(word);
  } catch {
    return String(word);
  }
}
