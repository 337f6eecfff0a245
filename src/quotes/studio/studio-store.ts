/**
 * What the studio remembers on this device: the last document of each template, the supplier, the numbers given out.
 * Every window asks anew, so that none gives out a number twice or forgets what was written in another one.
 */
import { isRecord } from "../../core/model/checks.ts";
import { type DocumentCounters, highestNumbers, soundCounters } from "../../core/model/document-number.ts";
import { readSetting, writeSetting } from "../../core/platform/key-value.ts";
import { DOCUMENT_NUMBERS_ENTRY } from "../../core/store/shared-settings.ts";
import type { StudioDocument, Supplier, TemplateId } from "./pages/studio-document.ts";

export interface StudioStore {
  readonly activeTemplate: string;
  readonly drafts: { readonly [Id in TemplateId]?: StudioDocument };
  readonly supplier: Partial<Supplier>;
  readonly counters?: DocumentCounters;
}

const STUDIO_KEY = "trelmo-quote-studio-v1";
const EMPTY: StudioStore = { activeTemplate: "quote", drafts: {}, supplier: {} };

/** What the device refused to keep: it lasts as long as the page. */
let unkept: StudioStore | undefined;

export function loadStudioStore(): StudioStore {
  const store = unkept ?? storedStudio();
  return { ...store, counters: highestNumbers(soundCounters(store.counters), sharedNumbers()) };
}

function storedStudio(): StudioStore {
  try {
    const stored: unknown = JSON.parse(readSetting(STUDIO_KEY) ?? "null");
    return isRecord(stored) ? { ...EMPTY, ...stored } : EMPTY;
  } catch {
    return EMPTY;
  }
}

/** The numbers that any device of the account has given out. */
function sharedNumbers(): DocumentCounters {
  try {
    return soundCounters(JSON.parse(readSetting(DOCUMENT_NUMBERS_ENTRY) ?? "{}"));
  } catch {
    return {};
  }
}

/** `change` returns what is new; the rest stays as it is by now. */
export function changeStudioStore(change: (store: StudioStore) => Partial<StudioStore>): void {
  const store = loadStudioStore();
  const changed = { ...store, ...change(store) };
  const shared = sharedNumbers();
  const numbers = highestNumbers(shared, soundCounters(changed.counters));
  if (numbers !== shared) writeSetting(DOCUMENT_NUMBERS_ENTRY, JSON.stringify(numbers));
  unkept = writeSetting(STUDIO_KEY, JSON.stringify(changed)) ? undefined : changed;
}
