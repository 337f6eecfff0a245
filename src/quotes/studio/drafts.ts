/** The document on the desk and the drafts in the drawer. Every change is stored at once. */

import { type DocumentCounters, nextDocNumber, withNumber } from "../../core/model/document-number.ts";
import type { QuoteRecord } from "../../core/model/workshop-records.ts";
import { buildDefaultDoc, type DocumentSources } from "./pages/default-documents.ts";
import { documentFromQuote, withOrder } from "./pages/from-quote.ts";
import type { StudioDocument, Supplier, TemplateId } from "./pages/studio-document.ts";
import { changeStudioStore, loadStudioStore, type StudioStore } from "./studio-store.ts";
import { templateOf } from "./templates.ts";

export type Drafts = ReturnType<typeof createDrafts>;

export interface DraftSources extends Omit<DocumentSources, "counters"> {
  /** With the numbers of the documents that were made from them, also on other devices. */
  readonly quotes?: readonly Pick<QuoteRecord, "id" | "status" | "documents">[];
}

const SUPPLIER: readonly (keyof Supplier)[] = ["shopName", "shopAddress", "shopId", "shopContact", "iban"];

/** `sources` is asked whenever a new document begins. */
export function createDrafts(sources: () => DraftSources) {
  let active = getDoc(templateOf(loadStudioStore().activeTemplate).id);

  /** Every number that this device has heard of. */
  function countersOf({ counters, drafts }: StudioStore): DocumentCounters {
    const written = Object.values(drafts).map((draft) => draft?.docNumber);
    const made = (sources().quotes ?? []).flatMap(({ documents = [] }) => documents.map(({ number }) => number));
    return [...made, ...written].reduce(withNumber, counters ?? {});
  }

  /** It proposes the next free number, which others may take as long as nothing is written here. */
  function getFreshDoc(templateId: TemplateId, validDays?: number): StudioDocument {
    const store = loadStudioStore();
    const { design, ...around } = sources();
    const fresh = buildDefaultDoc(templateId, {
      ...around,
      design: { ...design, ...(validDays && { validDays }) },
      counters: countersOf(store),
    });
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
    const draft = loadStudioStore().drafts[templateId];
    if (!draft) return fresh;
    return withOrderState({ ...fresh, ...draft, templateId, items: draft.items?.length ? draft.items : fresh.items });
  }

  /** An order may be paid, or taken back, after its document was written. */
  function withOrderState(document: StudioDocument): StudioDocument {
    const order = sources().quotes?.find(({ id }) => id === document.quoteId);
    return order ? withOrder(document, order) : document;
  }

  /** Whoever writes on a new document takes its number; another window may have taken the proposed one. */
  function withOwnNumber({ drafts }: StudioStore): StudioDocument {
    if (drafts[active.templateId]) return active;
    const { docNumber, vs } = getFreshDoc(active.templateId);
    return { ...active, docNumber, vs };
  }

  return {
    /** What is being written on. */
    get document() {
      return active;
    },
    edit(changed: Partial<StudioDocument>) {
      changeStudioStore((store) => {
        const before = withOwnNumber(store);
        active = { ...before, ...changed };
        const said = SUPPLIER.filter((name) => active[name] !== before[name]);
        const isNew = !store.drafts[active.templateId];
        return {
          ...withDraft(store, active),
          ...withSupplier(store, active, said),
          // Another device must not give it out while this one is writing.
          ...(isNew && { counters: withNumber(countersOf(store), before.docNumber) }),
        };
      });
    },
    /** The document leaves the house: its number is given out, whatever becomes of the draft. */
    issue() {
      changeStudioStore((store) => {
        active = withOwnNumber(store);
        return { ...withDraft(store, active), counters: withNumber(countersOf(store), active.docNumber) };
      });
    },
    /** New documents begin with this supplier from now on. */
    keepSupplier: () => changeStudioStore((store) => withSupplier(store, active, SUPPLIER)),
    /** The draft of another template, as it was left. One on which nobody has written begins with today's date. */
    open(templateId: TemplateId) {
      active = getDoc(templateId);
      changeStudioStore(() => ({ activeTemplate: templateId }));
    },
    /** Brings a document on which nobody has written up to date with the workshop's card and look, any other with its order. */
    refresh() {
      const { templateId } = active;
      active = loadStudioStore().drafts[templateId] ? withOrderState(active) : getFreshDoc(templateId);
    },
    /** Begins the document anew. The supplier and the numbers given out stay. */
    reset() {
      const { templateId } = active;
      changeStudioStore((store) => ({
        drafts: { ...store.drafts, [templateId]: undefined },
        counters: countersOf(store),
      }));
      active = getFreshDoc(templateId);
    },
    /** A new document from a saved quote, with a number that no other one gets. */
    fill(templateId: TemplateId, quote: QuoteRecord) {
      changeStudioStore((store) => {
        const { number, counters } = nextDocNumber(countersOf(store), templateOf(templateId).numberPrefix);
        active = documentFromQuote(getFreshDoc(templateId, quote.validDays), quote, number);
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
