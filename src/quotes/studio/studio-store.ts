/**
 * What the studio remembers on this device: the last document of each template, the supplier, the numbers given out.
 * Every window asks anew, so that none gives out a number twice or forgets what was written in another one.
 */
import { isRecord } from "../../core/model/checks.ts";
import { highestNumbers, soundCounters } from "../../core/model/document-number.ts";
import { allPapers, soundPapers } from "../../core/model/papers.ts";
import { readSetting, writeSetting } from "../../core/platform/key-value.ts";
import { type GivenNumbers, givenNumbers, keepNumbers } from "../../core/store/given-numbers.ts";
import { STUDIO_ENTRY } from "../../core/store/shared-settings.ts";
import type { StudioDocument, Supplier, TemplateId } from "./pages/studio-document.ts";

/** With the numbers that any device of the account has given out. */
export interface StudioStore extends GivenNumbers {
  readonly activeTemplate: string;
  readonly drafts: { readonly [Id in TemplateId]?: StudioDocument };
  readonly supplier: Partial<Supplier>;
}

const EMPTY: StudioStore = { activeTemplate: "quote", drafts: {}, supplier: {}, counters: {}, papers: {} };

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

function storedStudio(): StudioStore {
  try {
    const stored: unknown = JSON.parse(readSetting(STUDIO_ENTRY) ?? "null");
    return isRecord(stored) ? { ...EMPTY, ...stored } : EMPTY;
  } catch {
    return EMPTY;
  }
}

/** `change` returns what is new; the rest stays as it is by now. */
export function changeStudioStore(change: (store: StudioStore) => Partial<StudioStore>): void {
  const store = loadStudioStore();
  const changed = { ...store, ...change(store) };
  const { papers: _, ...own } = changed;
  const isKept = [keepNumbers(changed), writeSetting(STUDIO_ENTRY, JSON.stringify(own))].every(Boolean);
  unkept = isKept ? undefined : changed;
}
