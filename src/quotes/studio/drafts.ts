/** The document on the desk and the drafts in the drawer. Every change is stored at once. */
import type { QuoteRecord } from "../../core/model/workshop-records.ts";
import { nextDocNumber } from "../document-number.ts";
import { buildDefaultDoc, type DocumentSources } from "./pages/default-documents.ts";
import { documentFromQuote } from "./pages/from-quote.ts";
import type { StudioDocument, TemplateId } from "./pages/studio-document.ts";
import { loadStudioStore, saveStudioStore } from "./studio-store.ts";
import { templateOf } from "./templates.ts";

export type Drafts = ReturnType<typeof createDrafts>;

/** `sources` is asked whenever a new document begins. */
export function createDrafts(sources: () => DocumentSources) {
  let store = loadStudioStore();
  let active = getDoc(templateOf(store.activeTemplate).id);

  function getFreshDoc(templateId: TemplateId): StudioDocument {
    const fresh = buildDefaultDoc(templateId, sources());
    const { shopName, shopAddress, shopId, shopContact, iban } = store.supplier;
    return {
      ...fresh,
      shopName: shopName || fresh.shopName,
      shopAddress: shopAddress || fresh.shopAddress,
      shopId: shopId || fresh.shopId,
      shopContact: shopContact || fresh.shopContact,
      iban: fresh.iban || iban || "",
    };
  }

  function getDoc(templateId: TemplateId): StudioDocument {
    const fresh = getFreshDoc(templateId);
    const draft = store.drafts[templateId];
    return draft ? { ...fresh, ...draft, templateId, items: draft.items?.length ? draft.items : fresh.items } : fresh;
  }

  function persistDraft(document: StudioDocument) {
    const { templateId, shopName, shopAddress, shopId, shopContact, iban } = document;
    active = document;
    store = {
      ...store,
      activeTemplate: templateId,
      drafts: { ...store.drafts, [templateId]: document },
      supplier: { shopName, shopAddress, shopId, shopContact, iban },
    };
    saveStudioStore(store);
  }

  return {
    /** What is being written on. */
    get document() {
      return active;
    },
    edit: (changed: Partial<StudioDocument>) => persistDraft({ ...active, ...changed }),
    /** The draft of another template, as it was left. */
    open(templateId: TemplateId) {
      persistDraft(active);
      persistDraft(getDoc(templateId));
    },
    /** Begins the document anew. The supplier and the numbers given out stay. */
    reset: () => persistDraft(getFreshDoc(active.templateId)),
    /** A new document from a saved quote, with a number that no other one gets. */
    fill(templateId: TemplateId, quote: QuoteRecord) {
      const { number, counters } = nextDocNumber(store.counters, templateOf(templateId).numberPrefix);
      store = { ...store, counters };
      persistDraft(documentFromQuote(getFreshDoc(templateId), quote, number));
    },
  };
}
