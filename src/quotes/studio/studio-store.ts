/**
 * What the studio remembers on this device: the last document of each template, the supplier, the numbers given out.
 * Every window asks anew, so that none gives out a number twice or forgets what was written in another one. They share it in
 * the browser's key-value store, which reaches the disk late; a copy in the database outlives a page that is killed.
 */
import { isRecord } from "../../core/model/checks.ts";
import { highestNumbers, soundCounters } from "../../core/model/document-number.ts";
import { allPapers, soundPapers } from "../../core/model/papers.ts";
import { readStored, writeSetting } from "../../core/platform/key-value.ts";
import { timeLimit, unlessAborted } from "../../core/platform/waiting.ts";
import { addNumbers, type GivenNumbers, givenNumbers, keepNumbers } from "../../core/store/given-numbers.ts";
import { STUDIO_ENTRY } from "../../core/store/shared-settings.ts";
import { keepWork, keptWork } from "../../core/store/unfinished-work.ts";
import type { StudioDocument, Supplier, TemplateId } from "./pages/studio-document.ts";

/** With the numbers that any device of the account has given out. */
export interface StudioStore extends GivenNumbers {
  readonly activeTemplate: string;
  readonly drafts: { readonly [Id in TemplateId]?: StudioDocument };
  readonly supplier: Partial<Supplier>;
  /** Grows with every change: it tells which of two copies is the newer one. */
  readonly changes: number;
}

const EMPTY: StudioStore = { activeTemplate: "quote", drafts: {}, supplier: {}, counters: {}, papers: {}, changes: 0 };

/** Without the database the desk is as the key-value store has it. */
const PATIENCE_MS = 3_000;

/** What the device refused to keep: it lasts as long as the page. */
let unkept: StudioStore | undefined;

export function loadStudioStore(): StudioStore {
  const store = unkept ?? storedStudio();
  const { counters, papers } = givenNumbers();
  return {
    ...store,
    counters: highestNumbers(soundCounters(store.counters), counters),
    papers: allPapers(soundPapers(store.papers), papers),
  };
}

const storedStudio = (): StudioStore => soundStore(readStored(STUDIO_ENTRY));

const soundStore = (stored: unknown): StudioStore => (isRecord(stored) ? { ...EMPTY, ...stored } : EMPTY);

/** `change` returns what is new; the rest stays as it is by now. */
export function changeStudioStore(change: (store: StudioStore) => Partial<StudioStore>): void {
  const store = loadStudioStore();
  keep({ ...store, ...change(store), changes: store.changes + 1 });
  isBehind = true;
  void studioOnDisk();
}

function keep(store: StudioStore): void {
  const { papers: _, ...own } = store;
  const isKept = [keepNumbers(store), writeSetting(STUDIO_ENTRY, JSON.stringify(own))].every(Boolean);
  unkept = isKept ? undefined : store;
}

const COPY = ["studio", "desk"] as const;

/** Changes wait to be copied. */
let isBehind = false;
let isCopied = false;
let writing: Promise<void> | undefined;

/** Done once the disk has everything, or refuses it, or takes too long. */
export async function studioOnDisk(): Promise<void> {
  if (isBehind) writing ??= writeCopy();
  await unlessAborted(writing ?? Promise.resolve(), timeLimit(PATIENCE_MS)).catch(() => {});
}

async function writeCopy(): Promise<void> {
  while (isBehind) {
    isBehind = false;
    isCopied = await keepWork(COPY, loadStudioStore()).then(
      () => true,
      () => false,
    );
  }
  writing = undefined;
}

/** Brings back what the last page had written and the key-value store has lost. */
export async function recoverStudio(): Promise<void> {
  const copy = soundStore(await unlessAborted(keptWork(COPY), timeLimit(PATIENCE_MS)).catch(() => undefined));
  addNumbers({ counters: soundCounters(copy.counters), papers: soundPapers(copy.papers) });
  if (copy.changes > storedStudio().changes) keep({ ...copy, ...givenNumbers() });
}

/** Whether what is written here goes with the page. */
export const isStudioLost = (): boolean => unkept !== undefined && !isCopied;
