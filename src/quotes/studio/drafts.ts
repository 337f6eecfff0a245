/** The document on the desk and the drafts in the drawer. Every change is stored at once. */
import type { QuoteRecord } from "../../core/model/workshop-records.ts";
import { nextDocNumber, withNumber } from "../document-number.ts";
import { buildDefaultDoc, type DocumentSources } from "./pages/default-documents.ts";
import { documentFromQuote } from "./pages/from-quote.ts";
import type { StudioDocument, Supplier, TemplateId } from "./pages/studio-document.ts";
import { changeStudioStore, loadStudioStore, type StudioStore } from "./studio-store.ts";
import { templateOf } from "./templates.ts";

export type Drafts = ReturnType<typeof createDrafts>;

const SUPPLIER: readonly (keyof Supplier)[] = ["shopName", "shopAddress", "shopId", "shopContact", "iban"];

/** `sources` is asked whenever a new document begins. */
export function createDrafts(sources: () => DocumentSources) {
  let active = getDoc(templateOf(loadStudioStore().activeTemplate).id);

  function getFreshDoc(templateId: TemplateId): StudioDocument {
    const fresh = buildDefaultDoc(templateId, sources());
    const { shopName, shopAddress, shopId, shopContact, iban } = loadStudioStore().supplier;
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
    const draft = loadStudioStore().drafts[templateId];
    return draft ? { ...fresh, ...draft, templateId, items: draft.items?.length ? draft.items : fresh.items } : fresh;
  }

  return {
    /** What is being written on. */
    get document() {
      return active;
    },
    edit(changed: Partial<StudioDocument>) {
      const before = active;
      active = { ...before, ...changed };
      const said = SUPPLIER.filter((name) => active[name] !== before[name]);
      changeStudioStore((store) => ({ ...withDraft(store, active), ...withSupplier(store, active, said) }));
    },
    /** New documents begin with this supplier from now on. */
    keepSupplier: () => changeStudioStore((store) => withSupplier(store, active, SUPPLIER)),
    /** The draft of another template, as it was left. One on which nobody has written begins with today's date. */
    open(templateId: TemplateId) {
      active = getDoc(templateId);
      changeStudioStore(() => ({ activeTemplate: templateId }));
    },
    /** Brings a document on which nobody has written up to date with the workshop's card and look. */
    refresh() {
      const { templateId } = active;
      if (!loadStudioStore().drafts[templateId]) active = getFreshDoc(templateId);
    },
    /** Begins the document anew. The supplier and the numbers given out stay. */
    reset() {
      const { templateId } = active;
      active = getFreshDoc(templateId);
      changeStudioStore(({ drafts, counters }) => ({
        drafts: { ...drafts, [templateId]: undefined },
        counters: withNumber(counters, drafts[templateId]?.docNumber),
      }));
    },
    /** A new document from a saved quote, with a number that no other one gets. */
    fill(templateId: TemplateId, quote: QuoteRecord) {
      changeStudioStore((store) => {
        const used = withNumber(store.counters, store.drafts[templateId]?.docNumber);
        const { number, counters } = nextDocNumber(used, templateOf(templateId).numberPrefix);
        active = documentFromQuote(getFreshDoc(templateId), quote, number);
        return { ...withDraft(store, active), counters };
      });
    },
  };
}

const withDraft = ({ drafts }: StudioStore, document: StudioDocument) => ({
  activeTemplate: document.templateId,
  drafts: { ...drafts, [document.templateId]: document },
});

/** Only what was said: another document may lack the rest. */
const withSupplier = ({ supplier }: StudioStore, document: StudioDocument, said: readonly (keyof Supplier)[]) => ({
  supplier: { ...supplier, ...Object.fromEntries(said.map((name) => [name, document[name]])) },
});
