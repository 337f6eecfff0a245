/** The document on the desk and the drafts in the drawer. Every change is stored at once. */

import { type DocumentCounters, nextDocNumber, withNumber } from "../../core/model/document-number.ts";
import { cents } from "../../core/model/money.ts";
import type { OrderState } from "../../core/model/orders.ts";
import { holderOf, type Paper } from "../../core/model/papers.ts";
import { hashRecord } from "../../core/model/record-hash.ts";
import { currencyOn } from "../../core/model/record-joins.ts";
import type { QuoteRecord } from "../../core/model/workshop-records.ts";
import { withTrueSentences } from "./pages/balance.ts";
import { buildDefaultDoc, type DocumentSources, symbolOf } from "./pages/default-documents.ts";
import { documentFromQuote, stateOf } from "./pages/from-quote.ts";
import { forNextJob, isHandwritten, withJob } from "./pages/next-job.ts";
import type { StudioDocument, Supplier, TemplateId } from "./pages/studio-document.ts";
import { changeStudioStore, loadStudioStore, type StudioStore } from "./studio-store.ts";
import { templateOf } from "./templates.ts";

export type Drafts = ReturnType<typeof createDrafts>;

export interface DraftSources extends Omit<DocumentSources, "counters"> {
  /** With the numbers of the documents that were made from them, also on other devices. */
  readonly quotes?: readonly (OrderState & Pick<QuoteRecord, "id">)[];
}

const SUPPLIER: readonly (keyof Supplier)[] = ["shopName", "shopAddress", "shopId", "shopContact", "iban"];

/** `sources` is asked whenever a new document begins. */
export function createDrafts(sources: () => DraftSources) {
  let active = getDoc(templateOf(loadStudioStore().activeTemplate).id);

  /** Every number that this device has heard of. */
  function countersOf({ counters, drafts }: StudioStore): DocumentCounters {
    const written = Object.values(drafts).map((draft) => (draft && !isForm(draft) ? draft.docNumber : undefined));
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
      paperId: crypto.randomUUID(),
      isHandwritten: false,
      currency: currencyOn(around.profile),
      shopName: shopName || fresh.shopName,
      // These have their home on the workshop's card.
      shopAddress: around.profile?.shopAddress ?? shopAddress ?? "",
      shopId: around.profile?.shopId ?? shopId ?? "",
      shopContact: shopContact || fresh.shopContact,
      iban: fresh.iban || iban || "",
    };
  }

  function getDoc(templateId: TemplateId): StudioDocument {
    const fresh = getFreshDoc(templateId);
    const draft = storedDraft(loadStudioStore(), templateId);
    if (!draft) return fresh;
    const items = draft.items?.length ? draft.items : fresh.items;
    const kept = { templateId, paperId: idOf(draft), items, isHandwritten: isHandwritten(draft) };
    return { ...fresh, ...draft, ...kept };
  }

  /** With its order as that is by now. Once somebody has deleted that, the document knows how it was. */
  function withOrder(document: StudioDocument): StudioDocument {
    const order = sources().quotes?.find(({ id }) => id === document.quoteId);
    return order ? { ...document, order: stateOf(order) } : document;
  }

  /** Whether the document on the desk is more than a proposal. */
  const isWritten = ({ drafts, papers }: StudioStore): boolean =>
    Boolean(papers[idOf(active)]) || isActive(drafts[active.templateId]);

  /**
   * The document under a number of its own. A new one takes its number when somebody writes on it; until it leaves the house
   * it makes way for another one that had the number first, in another window or on another device.
   */
  function withOwnNumber(store: StudioStore): StudioDocument {
    const own = store.papers[idOf(active)];
    const isFixed = own?.issued || own?.isTyped;
    const isTaken = own
      ? !isFixed && holderOf(store.papers, own.number, idOf(active))
      : !isWritten(store) || isForm(active);
    return isTaken ? { ...active, ...nextNumber(active), ...(!own && isForm(active) && today(active)) } : active;
  }

  /** A form may have stood open since yesterday. */
  function today({ templateId }: StudioDocument) {
    const { issueDate, dueDate } = getFreshDoc(templateId);
    return { issueDate, dueDate };
  }

  /** What other windows have written on the same document is on it. */
  function catchUp(store: StudioStore) {
    const stored = storedDraft(store, active.templateId);
    // An answer that was taken back there is missing.
    const unsaid = { paidDeposit: undefined, notedDeposit: undefined, bills: undefined, isExtra: undefined };
    if (isActive(stored)) active = { ...active, ...unsaid, ...stored };
  }

  const isActive = (draft?: StudioDocument): boolean => draft !== undefined && idOf(draft) === idOf(active);

  /** What has happened elsewhere to the order, the texts and the number of what is written here. */
  function followOthers() {
    const store = loadStudioStore();
    catchUp(store);
    const own = withOwnNumber(store);
    if (own !== active) {
      active = own;
      // Another window may have begun a document in the place of a form.
      if (!isForm(own)) changeStudioStore(keep);
    }
  }

  /** The next number of the series that the document is in. */
  function nextNumber({ templateId, docNumber }: StudioDocument) {
    const prefix = /^(.+)-\d{4}-\d{1,6}$/.exec(docNumber)?.[1] ?? templateOf(templateId).numberPrefix;
    const { number } = nextDocNumber(countersOf(loadStudioStore()), prefix);
    return { docNumber: number, vs: symbolOf(number) };
  }

  /** Stores what is on the desk, with its number. */
  function keep(store: StudioStore, changed: Partial<Paper> = {}): Partial<StudioStore> {
    const { paperId = "", docNumber: number, quoteId } = active;
    const known = store.papers[paperId];
    const isKnown = isForm(active) || (known?.number === number && !Object.keys(changed).length);
    // What somebody types may pass through any number before it is the right one.
    const isPassing = !changed.issued && (changed.isTyped || known?.isTyped);
    const paper = { at: new Date().toISOString(), ...known, number, quoteId, ...changed };
    return {
      ...withDraft(store, withOrder(active)),
      papers: isKnown ? store.papers : { ...store.papers, [paperId]: paper },
      counters: isKnown || isPassing ? store.counters : withNumber(countersOf(store), number),
    };
  }

  return {
    /** What is being written on. */
    get document() {
      return withTrueSentences(withOrder(active));
    },
    edit(changed: Partial<StudioDocument>) {
      changeStudioStore((store) => {
        catchUp(store);
        const before = withOwnNumber(store);
        const isTyped = changed.docNumber !== undefined && changed.docNumber !== before.docNumber;
        // What has left the house keeps its number: under another one it is another document.
        const isNext = isTyped && store.papers[idOf(before)]?.issued;
        active = {
          ...before,
          ...changed,
          ...(isTyped && { isHandwritten: true }),
          ...(isNext && { paperId: crypto.randomUUID() }),
        };
        const said = SUPPLIER.filter((name) => active[name] !== before[name]);
        return { ...keep(store, isTyped ? { isTyped } : {}), ...withSupplier(store, active, said) };
      });
    },
    /**
     * The same for what somebody types on the sheet. New documents begin with the supplier anyway, and what was paid is noted with
     * the order.
     */
    write(changed: Partial<StudioDocument>) {
      const isElsewhere = Object.keys(changed).every(
        (name) => name === "paidDeposit" || SUPPLIER.includes(name as keyof Supplier),
      );
      this.edit(isElsewhere ? changed : { ...changed, isHandwritten: true });
    },
    /** As such it leaves the house without a number, or that would be missing in the series. */
    get isForm() {
      return isForm(active);
    },
    /** What would be lost if the template's document were replaced: somebody has written on it, and it has never left the house. */
    handwritten(templateId: TemplateId): StudioDocument | undefined {
      const draft = loadStudioStore().drafts[templateId];
      return draft && isHandwritten(draft) ? draft : undefined;
    },
    /**
     * The document leaves the house: its number is given out, whatever becomes of the draft. Returns it with what it told of the
     * job before.
     */
    issue(): StudioDocument {
      let issued = active;
      changeStudioStore((store) => {
        catchUp(store);
        const own = withOwnNumber(store);
        // Under the number that it has left the house with it is a correction.
        const isIssued = store.papers[idOf(own)]?.issued;
        issued = isIssued ? own : forNextJob(own, getFreshDoc(own.templateId));
        active = { ...withJob(issued, true), isHandwritten: false, notedDeposit: undefined };
        return keep(store, { issued: { to: issued.customerName, on: issued.issueDate, said: saidOn(active) } });
      });
      return issued;
    },
    /** What has left the house under this document's number: another one, or this one before somebody wrote over it. */
    issuedBefore(): Paper | undefined {
      if (!active.docNumber) return undefined;
      const store = loadStudioStore();
      const { papers } = store;
      const own = papers[idOf(active)];
      if (own?.issued && own.issued.said !== saidOn(active)) return own;
      // What another device has said may be stored a moment before it is shown: the number is the one that it leaves with.
      const holder = holderOf(papers, withOwnNumber(store).docNumber, idOf(active));
      return holder?.issued && holder;
    },
    /** Makes the next document of what is written here, with a number of its own. */
    renumber() {
      changeStudioStore((store) => {
        catchUp(store);
        const { templateId, issueDate } = active;
        const { issued } = store.papers[idOf(active)] ?? {};
        const fresh = getFreshDoc(templateId);
        active = {
          ...forNextJob(active, fresh),
          ...(issued?.on === issueDate && { issueDate: fresh.issueDate, dueDate: fresh.dueDate }),
          ...nextNumber(active),
          paperId: crypto.randomUUID(),
          bills: undefined,
          isExtra: undefined,
        };
        return keep(store);
      });
    },
    /** New documents begin with this supplier from now on. */
    keepSupplier: () => changeStudioStore((store) => withSupplier(store, active, SUPPLIER)),
    /** The draft of another template, as it was left. One on which nobody has written begins with today's date. */
    open(templateId: TemplateId) {
      active = getDoc(templateId);
      changeStudioStore(() => ({ activeTemplate: templateId }));
      if (isWritten(loadStudioStore())) followOthers();
    },
    /** Brings a document on which nobody has written up to date with the workshop's card and look, any other with its order. */
    refresh() {
      if (isWritten(loadStudioStore())) followOthers();
      else active = getFreshDoc(active.templateId);
    },
    /** Takes over what another window has written, or has begun in the place of this: the drawer has one of each template. */
    follow() {
      if (isActive(loadStudioStore().drafts[active.templateId])) followOthers();
      else active = getDoc(active.templateId);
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
        const { number } = nextDocNumber(countersOf(store), templateOf(templateId).numberPrefix);
        active = withJob(documentFromQuote(getFreshDoc(templateId, quote.validDays), quote, number), false);
        return keep(store);
      });
    },
  };
}

/** Of one from an older version its number, which is the same in every window. */
const idOf = ({ paperId, docNumber }: StudioDocument): string => paperId ?? docNumber;

/** Nobody has written on it yet, whatever its supplier and its tax: it takes no number. */
const isForm = (document: StudioDocument): boolean => !document.madeFor && !isHandwritten(document);

/** What makes it another document when it is changed: for whom it is, and what is on it. */
const saidOn = ({ customerName, subject, items, vatRate, discountPct, depositPct }: StudioDocument): string =>
  hashRecord([customerName, subject, items, vatRate, discountPct, depositPct]) ?? "";

/** Earlier versions wrote on a document what its order said of a deposit, beside what somebody had typed. */
function storedDraft({ drafts }: StudioStore, templateId: TemplateId): StudioDocument | undefined {
  const stored: (StudioDocument & { readonly orderDeposit?: number }) | undefined = drafts[templateId];
  if (stored?.orderDeposit === undefined) return stored;
  const { orderDeposit, ...draft } = stored;
  return cents(draft.paidDeposit ?? 0) === orderDeposit ? { ...draft, paidDeposit: undefined } : draft;
}

const withDraft = ({ drafts }: StudioStore, document: StudioDocument) => ({
  activeTemplate: document.templateId,
  drafts: { ...drafts, [document.templateId]: document },
});

/** Only what was said: another document may lack the rest. */
const withSupplier = ({ supplier }: StudioStore, document: StudioDocument, said: readonly (keyof Supplier)[]) => ({
  supplier: { ...supplier, ...Object.fromEntries(said.map((name) => [name, document[name]])) },
});
