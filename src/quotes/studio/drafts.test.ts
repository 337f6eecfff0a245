import { beforeEach, expect, test, vi } from "vitest";
import type { Paper } from "../../core/model/papers.ts";
import type { QuoteRecord, QuoteStatus } from "../../core/model/workshop-records.ts";
import { createDrafts, type DraftSources } from "./drafts.ts";
import { asksForPayment } from "./pages/balance.ts";
import { buildDefaultDoc } from "./pages/default-documents.ts";
import type { StudioDocument } from "./pages/studio-document.ts";
import { computeDocTotals } from "./pages/totals.ts";
import { DOC_TEMPLATES } from "./templates.ts";

const KEY = "trelmo-quote-studio-v1";
const quote: QuoteRecord = {
  id: 1,
  createdAt: "",
  status: "draft",
  job: { job: "Držák", qty: 1, hours: 1 },
  cost: { used: 1, total: 100 },
};
let sources: DraftSources;
let stored: Map<string, string>;
const open = () => createDrafts(() => sources);
const seen = ({ document }: ReturnType<typeof open>) => ({ ...document, ...computeDocTotals(document) });

beforeEach(() => {
  sources = {};
  stored = new Map();
  vi.useFakeTimers({ now: new Date("2026-12-30T12:00:00") });
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
  return () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  };
});

test("each template keeps its own draft, and new documents begin with the last supplier", () => {
  const drafts = open();
  drafts.edit({ shopName: "Dílna", iban: "CZ1", note: "Moje" });
  drafts.open("handover");
  drafts.edit({ checklist: [], items: [] });

  const later = open();
  expect(later.document).toMatchObject({ templateId: "handover", shopName: "Dílna", iban: "CZ1", checklist: [] });
  expect(later.document.items).toHaveLength(1);
  later.open("quote");
  expect(later.document.note).toBe("Moje");

  sources = { profile: { shopName: "Karta", vatRate: 21 }, design: { iban: "CZ2", footerNote: "Patička" } };
  later.refresh();
  expect(later.document.iban).toBe("CZ1");
  later.reset();
  expect(later.document).toMatchObject({ shopName: "Dílna", iban: "CZ2", note: "Patička", vatRate: 21 });
  later.open("jobsheet");
  expect(later.document.note).toBe("");
  sources = { ...sources, printerName: "Kobra" };
  later.refresh();
  expect(later.document.subject).toContain("Kobra");
});

test("two windows keep each other's drafts and give out no number twice", () => {
  const [one, other] = [open(), open()];
  one.open("invoice");
  one.edit({ note: "Moje" });
  other.fill("deposit", quote);
  one.fill("deposit", quote);
  expect([other, one].map(({ document }) => document.docNumber)).toEqual(["ZF-2026-001", "ZF-2026-002"]);
  other.open("invoice");
  expect(other.document.note).toBe("Moje");
});

test("a document that is open in two windows keeps what is written in either", () => {
  const [one, other] = [open(), open()];
  for (const drafts of [one, other]) drafts.open("invoice");
  one.write({ customerName: "Anna" });
  other.follow();
  other.write({ note: "Díky!" });
  one.write({ subject: "Držák" });
  const written = { customerName: "Anna", note: "Díky!", subject: "Držák" };
  expect([one.document, open().document]).toEqual([expect.objectContaining(written), expect.objectContaining(written)]);
  one.edit({ paidDeposit: 100 });
  other.follow();
  one.edit({ paidDeposit: undefined });
  other.follow();
  expect(other.document.paidDeposit, "taken back").toBeUndefined();
  other.fill("invoice", quote);
  one.follow();
  expect(one.document.docNumber, "the next one").toBe(other.document.docNumber);
});

test("what somebody has written is known as long as nobody has got it, in every window", () => {
  const [one, other] = [open(), open()];
  for (const drafts of [one, other]) drafts.open("invoice");
  one.write({ shopName: "Dílna" });
  one.edit({ showQr: false });
  expect(other.handwritten("invoice"), "nothing that is lost").toBeUndefined();
  one.write({ customerName: "Anna" });
  expect(other.handwritten("invoice")).toMatchObject({ customerName: "Anna" });
  one.issue();
  expect(other.handwritten("invoice")).toBeUndefined();
  // As earlier versions store what is typed.
  one.edit({ customerName: "Emil" });
  expect(other.handwritten("invoice")).toMatchObject({ customerName: "Emil" });
});

test("looking at other documents leaves the supplier and their dates alone", () => {
  const drafts = open();
  drafts.open("handover");
  drafts.edit({ customerName: "Jana" });
  drafts.open("invoice");
  drafts.edit({ shopAddress: "Dlouhá 1" });
  drafts.open("handover");
  drafts.edit({ customerName: "Petr" });
  drafts.open("jobsheet");
  vi.setSystemTime(new Date("2027-01-02T12:00:00"));
  drafts.open("quote");
  drafts.open("jobsheet");
  expect(drafts.document).toMatchObject({ shopAddress: "Dlouhá 1", issueDate: "2. 1. 2027" });
});

test("numbers from quotes go up, also after a reset and a restart, and begin anew with the year", () => {
  const drafts = open();
  drafts.fill("deposit", quote);
  expect(drafts.document).toMatchObject({ docNumber: "ZF-2026-001", vs: "2026001", dueDate: "6. 1. 2027" });
  drafts.reset();
  const later = open();
  later.fill("deposit", quote);
  expect(later.document.docNumber).toBe("ZF-2026-002");
  vi.setSystemTime(new Date("2027-01-02T12:00:00"));
  later.fill("deposit", quote);
  expect(later.document.docNumber).toBe("ZF-2027-001");
});

test("numbers go on from the one that somebody has typed", () => {
  const drafts = open();
  drafts.open("invoice");
  drafts.edit({ docNumber: "FA-2026-015" });
  drafts.fill("invoice", quote);
  expect(drafts.document.docNumber).toBe("FA-2026-016");
  drafts.edit({ docNumber: "FA-2026-020" });
  drafts.reset();
  drafts.fill("invoice", quote);
  expect(drafts.document.docNumber).toBe("FA-2026-021");
});

test("a new document proposes the next free number, which others may take until somebody writes on it", () => {
  const [drafts, other] = [open(), open()];
  drafts.fill("invoice", quote);
  drafts.fill("invoice", quote);
  drafts.reset();
  expect(drafts.document).toMatchObject({ docNumber: "FA-2026-003", vs: "2026003" });
  other.fill("invoice", quote);
  expect(other.document.docNumber).toBe("FA-2026-003");
  other.reset();
  drafts.refresh();
  drafts.issue();
  other.fill("invoice", quote);
  expect([drafts, other].map(({ document }) => document.docNumber)).toEqual(["FA-2026-004", "FA-2026-005"]);

  // So does an invoice that another device has written without a quote.
  stored.set("trelmo-document-numbers", '{"FA-2026":7}');
  drafts.fill("invoice", quote);
  expect(drafts.document.docNumber).toBe("FA-2026-008");
  expect(stored.get("trelmo-document-numbers")).toBe('{"FA-2026":8}');

  // What another device has made of the quotes counts, too.
  const documents = ["FA-2026-011", "FA-2026-009", "NA-2026-100"].map((number) => ({ number }));
  sources = { quotes: [{ ...quote, documents }] };
  drafts.fill("invoice", quote);
  expect(drafts.document.docNumber).toBe("FA-2026-012");
});

test("two windows that show the same new invoice print it under two numbers", () => {
  const [one, other] = [open(), open()];
  for (const drafts of [one, other]) drafts.open("invoice");
  other.edit({ customerName: "Bedřich" });
  other.issue();
  one.issue();
  one.refresh();
  other.issue();
  expect([other, one].map(({ document }) => document.docNumber)).toEqual(["FA-2026-001", "FA-2026-002"]);
});

test("a draft makes way for the document of another device that had its number first, but not once it has left the house", () => {
  const drafts = open();
  drafts.fill("invoice", quote);
  const arrives = (id: string, number: string, at: string, issued?: Paper["issued"]) => {
    const papers = { ...JSON.parse(stored.get("trelmo-papers") ?? "{}"), [id]: { number, at, issued } };
    stored.set("trelmo-papers", JSON.stringify(papers));
    // Somebody may print before the page has heard of it.
    expect(drafts.issuedBefore(), "nothing to ask").toBeUndefined();
    drafts.refresh();
    return drafts.document;
  };
  expect(arrives("later", "FA-2026-001", "2026-12-31T10:00:00Z").docNumber).toBe("FA-2026-001");
  const issued = { to: "Anna", on: "29. 12. 2026", said: "" };
  expect(arrives("earlier", "FA-2026-001", "2026-12-29T10:00:00Z", issued)).toMatchObject({
    docNumber: "FA-2026-002",
    vs: "2026002",
  });
  drafts.issue();
  expect(arrives("too late", "FA-2026-002", "2026-12-29T10:00:00Z").docNumber).toBe("FA-2026-002");
  expect(drafts.issuedBefore()).toBeUndefined();
});

test("whoever writes over an issued document, or types its number, is told whose it is, and gets the next one", () => {
  const drafts = open();
  const customer = { name: "Anna", address: "Dlouhá 1", ico: "", email: "anna@example.cz", phone: "" };
  drafts.fill("invoice", { ...quote, status: "paid", customer });
  expect(drafts.issuedBefore()).toBeUndefined();
  drafts.issue();
  drafts.edit({ note: "Díky!" });
  expect(drafts.issuedBefore(), "the same invoice once more").toBeUndefined();
  drafts.edit({ customerName: "Bedřich", customerContact: "777" });
  expect(drafts.issuedBefore()).toMatchObject({ number: "FA-2026-001", issued: { to: "Anna" } });
  vi.setSystemTime(new Date("2027-01-02T12:00:00"));
  drafts.renumber();
  expect(drafts.issuedBefore()).toBeUndefined();
  expect(drafts.document).toMatchObject({
    docNumber: "FA-2027-001",
    vs: "2027001",
    issueDate: "2. 1. 2027",
    customerName: "Bedřich",
    customerAddress: "",
    customerContact: "777",
    order: undefined,
    quoteId: undefined,
  });
  drafts.edit({ docNumber: "FA-2026-001" });
  expect(drafts.issuedBefore()).toMatchObject({ issued: { to: "Anna" } });
  expect(open().document.docNumber).toBe("FA-2026-001");
});

test("the next job of the same customer, written over an issued invoice, isn't paid by the last one's deposit", () => {
  const drafts = open();
  const documents = [{ number: "ZF-2026-001", deposit: 40, paid: 40 }];
  drafts.fill("invoice", { ...quote, currency: "EUR", status: "printing", documents });
  drafts.issue();
  drafts.edit({ items: drafts.document.items.map((item) => ({ ...item, qty: 2 })) });
  drafts.renumber();
  expect(seen(drafts)).toMatchObject({ quoteId: 1, paidAmt: 40, subject: "Držák" });
  drafts.issue();
  drafts.edit({ items: [{ name: "Socha", qty: 1, unit: "ks", unitPrice: 500 }] });
  drafts.renumber();
  // A price stays in the currency in which it was typed.
  const next = { currency: "EUR", quoteId: undefined, paidAmt: 0, subject: "Vyúčtování zakázky 3D tisku" };
  expect(seen(drafts)).toMatchObject(next);

  // So it is when somebody types the next number by hand, of which nobody has to be warned.
  drafts.fill("invoice", { ...quote, currency: "EUR", status: "printing", documents });
  drafts.issue();
  drafts.edit({ docNumber: "FA-2026-100" });
  drafts.edit({ items: [{ name: "Socha", qty: 1, unit: "ks", unitPrice: 500 }] });
  expect(drafts.issuedBefore()).toBeUndefined();
  drafts.issue();
  expect(seen(drafts)).toMatchObject({ ...next, docNumber: "FA-2026-100" });
});

test("what has come for one request for a deposit isn't missing in the next one", () => {
  const drafts = open();
  drafts.fill("deposit", quote);
  drafts.issue();
  const { docNumber: number } = drafts.document;
  sources = { quotes: [{ ...quote, documents: [{ number, deposit: 50, paid: 50 }] }] };
  drafts.refresh();
  const asked = () => computeDocTotals(drafts.document).depositAmt;
  expect(asked()).toBe(0);
  drafts.renumber();
  expect(asked()).toBe(50);
  drafts.edit({ docNumber: number });
  expect(asked()).toBe(0);
  drafts.edit({ customerName: "Bedřich", items: [{ name: "Socha", qty: 1, unit: "ks", unitPrice: 10 }] });
  drafts.renumber();
  expect(asked()).toBe(500);
});

test("an order's invoice that becomes somebody else's before it was printed takes nothing of the order along", () => {
  const drafts = open();
  const customer = { name: "Anna", address: "Dlouhá 1", ico: "", email: "", phone: "" };
  const order = { ...quote, customer, documents: [{ number: "ZF-2026-001", deposit: 40, paid: 40 }] };
  const items = [{ name: "Socha", qty: 1, unit: "ks", unitPrice: 500 }];
  const printed = (changed: Partial<StudioDocument>) => {
    drafts.fill("invoice", order);
    sources = { quotes: [{ ...order, status: "printing" }] };
    drafts.refresh();
    drafts.edit(changed);
    drafts.issue();
    return seen(drafts);
  };
  expect(printed({ customerName: "Anna Nová" })).toMatchObject({ quoteId: 1, paidAmt: 40 });
  expect(printed({ items })).toMatchObject({ quoteId: 1, paidAmt: 40, customerAddress: "Dlouhá 1" });
  const next = { quoteId: undefined, paidAmt: 0, customerAddress: "" };
  expect(printed({ customerName: "Bedřich", items })).toMatchObject(next);
});

test("an invoice asks for payment as long as its order isn't paid, also when it was written before", () => {
  const drafts = open();
  const said = (status: QuoteStatus) => {
    sources = { quotes: [{ ...quote, status }] };
    drafts.refresh();
    return [open().document, drafts.document].map((document) => [asksForPayment(document), document.note]);
  };
  drafts.fill("invoice", quote);
  const asking = [true, expect.stringContaining("Prosíme o úhradu")];
  const paid = [false, expect.stringContaining("je už uhrazena")];
  expect(["sent", "paid", "sent"].map((status) => said(status as QuoteStatus))).toEqual(
    [asking, paid, asking].map((each) => [each, each]),
  );
  drafts.edit({ note: "Platba předem" });
  expect(said("paid")[1]).toEqual([false, "Platba předem"]);
});

test("a paper that was written by hand keeps the workshop's currency of its day", () => {
  sources = { profile: { currency: "EUR" } };
  const drafts = open();
  drafts.open("invoice");
  drafts.write({ subject: "Socha" });
  sources = { profile: { currency: "CZK" } };
  drafts.refresh();
  expect([drafts, open()].map(({ document }) => document.currency)).toEqual(["EUR", "EUR"]);
  drafts.reset();
  expect(drafts.document.currency).toBe("CZK");
});

test("a draft of an earlier version follows its order's deposit, unless somebody has typed another one", () => {
  const documents = [{ number: "ZF-2026-001", deposit: 50, paid: 50 }];
  sources = { quotes: [{ ...quote, documents }] };
  const draft = { ...buildDefaultDoc("invoice"), quoteId: 1, orderDeposit: 40, isPaid: false };
  const taken = (paidDeposit: number) => {
    stored.set(KEY, JSON.stringify({ activeTemplate: "invoice", drafts: { invoice: { ...draft, paidDeposit } } }));
    return seen(open()).paidAmt;
  };
  expect([taken(0.4), taken(0.3)]).toEqual([50, 30]);
});

test("the quote says how long it holds", () => {
  const drafts = open();
  drafts.fill("quote", { ...quote, validDays: 30 });
  expect(drafts.document).toMatchObject({ dueDate: "29. 1. 2027", note: expect.stringContaining("je 30 dní") });
});

test.each(["{", "[]", '{"activeTemplate":"unknown"}'])("what cannot be read begins with a quote: %s", (text) => {
  stored.set(KEY, text);
  expect(open().document).toMatchObject({ templateId: "quote", docNumber: "CN-2026-001" });
});

test("no two kinds of documents share a series of numbers", () => {
  const prefixes = DOC_TEMPLATES.flatMap(({ id, numberPrefix }) => [
    ...new Set([numberPrefix, buildDefaultDoc(id).docNumber.split("-")[0]]),
  ]);
  expect(prefixes).toEqual([...new Set(prefixes)]);
});

test("a form whose look and supplier are set takes no number, until somebody writes on it", () => {
  const [drafts, other] = [open(), open()];
  drafts.open("invoice");
  drafts.write({ shopName: "Dílna", iban: "CZ1" });
  drafts.edit({ showQr: false, vatRate: 21 });
  other.fill("invoice", quote);
  other.issue();
  expect(other.document.docNumber).toBe("FA-2026-001");
  drafts.open("invoice");
  drafts.reset();
  drafts.edit({ showQr: false });
  drafts.write({ customerName: "Emil" });
  expect(drafts.document.docNumber).toBe("FA-2026-002");
});

test("a form that has stood open overnight is of today, and what somebody has written of its own day", () => {
  const today = { docNumber: "FA-2027-001", issueDate: "1. 1. 2027", dueDate: "15. 1. 2027" };
  const begun = { docNumber: "FA-2026-001", issueDate: "30. 12. 2026", dueDate: "13. 1. 2027" };
  const acts: [(drafts: ReturnType<typeof open>) => unknown, object][] = [
    [() => {}, today],
    [(drafts) => drafts.edit({ showQr: false }), today],
    [(drafts) => drafts.write({ customerName: "Anna" }), begun],
    [(drafts) => drafts.write({ dueDate: "24. 12. 2027" }), { ...begun, dueDate: "24. 12. 2027" }],
  ];
  for (const [act, said] of acts) {
    vi.setSystemTime(new Date("2026-12-30T12:00:00"));
    stored.clear();
    const drafts = open();
    drafts.open("invoice");
    act(drafts);
    vi.setSystemTime(new Date("2027-01-01T00:30:00"));
    const other = open();
    other.refresh();
    expect(other.document).toMatchObject(said);
    drafts.write({ subject: "Držák" });
    expect(drafts.document).toMatchObject(said);
  }
});
