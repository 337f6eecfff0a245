/** What the studio remembers on this device: the last document of each template, the supplier, the numbers given out. */
import { isRecord } from "../../core/model/checks.ts";
import { readSetting, writeSetting } from "../../core/platform/key-value.ts";
import type { DocumentCounters } from "../document-number.ts";
import type { StudioDocument, Supplier, TemplateId } from "./pages/studio-document.ts";

export interface StudioStore {
  readonly activeTemplate: string;
  readonly drafts: { readonly [Id in TemplateId]?: StudioDocument };
  readonly supplier: Partial<Supplier>;
  readonly counters?: DocumentCounters;
}

const STUDIO_KEY = "trelmo-quote-studio-v1";
const EMPTY: StudioStore = { activeTemplate: "quote", drafts: {}, supplier: {} };

export function loadStudioStore(): StudioStore {
  try {
    const stored: unknown = JSON.parse(readSetting(STUDIO_KEY) ?? "null");
    return isRecord(stored) ? { ...EMPTY, ...stored } : EMPTY;
  } catch {
    return EMPTY;
  }
}

/** Where the device refuses to keep it, it lasts as long as the page. */
export function saveStudioStore(store: StudioStore): void {
  writeSetting(STUDIO_KEY, JSON.stringify(store));
}
