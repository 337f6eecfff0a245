import { expect, test } from "vitest";
import {
  cameOf,
  leftToTake,
  openDeposits,
  shownStatus,
  totalOf,
  withCame,
  withStatus,
} from "../../../core/model/orders.ts";
import type { OrderDocument, QuoteRecord } from "../../../core/model/workshop-records.ts";
import { asksForPayment } from "./balance.ts";
import { buildDefaultDoc } from "./default-documents.ts";
import {
  documentFromQuote,
  otherInvoice,
  quotesToPick,
  withDocument,
  withoutDeposit,
  withTaxRate,
} from "./from-quote.ts";
import { withJob } from "./next-job.ts";
import { customerOn } from "./paper-customer.ts";
import type { StudioDocument, TemplateId } from "./studio-document.ts";
import { computeDocTotals } from "./totals.ts";

/** As the wizard saves it: 1000 Kč for the prints, 150 Kč for the shipping, and the tax. */
const quote: QuoteRecord = {
  id: 1,
  createdAt: "2026-03-01T12:00:00Z",
  status: "draft",
  job: { job: "Krabička", client: "Malá", qty: 4, hours: 0.6 },
  cost: {
    used: 150.4,
    net: 115_000,
    shipping: 15_000,
    vatRate: 21,
    vat: 24_150,
    total: 139_150,
    grams: 150.4,
    hours: 2.5,
  },
  meta: { printerName: "Tiskárna 1" },
  settings: { layerHeight: 0.2, infill: 0 },
  customer: { name: "Jana Malá", address: "", ico: "12345678", email: "jana@example.cz", phone: "777 123 456" },
  parts: [
    { name: "Víko", grams: 12.6, hours: 0.5, spool: { id: 7, label: "PETG černá" }, material: "PETG" },
    { name: "Dno", grams: 25, hours: 0, spool: null, material: "" },
  ],
  extras: [{ name: "Magnet", priceCents: 350, perPiece: 1.1, stockId: null }],
};

test("an invoice has the customer, one line for the prints and one for the shipping, and the quote's total", () => {
  const invoice = documentFromQuote(buildDefaultDoc("invoice"), quote, "FA-2026-007");
  expect(invoice).toMatchObject({
    docNumber: "FA-2026-007",
    vs: "2026007",
    customerName: "Jana Malá",
    customerAddress: "IČO: 12345678",
    customerContact: "jana@example.cz · 777 123 456",
    subject: "Krabička",
  });
  expect(invoice.items).toEqual([
    { name: "3D tisk — Krabička (PETG černá), včetně: 1,1× Magnet", qty: 4, unit: "ks", unitPrice: 250 },
    { name: "Doprava a balné", qty: 1, unit: "ks", unitPrice: 150 },
  ]);
  expect(computeDocTotals(invoice).grandTotal).toBe(139_150);
});

test("a discount that leaves less than the shipping still gives the quote's total", () => {
  const cheap = { ...quote, cost: { ...quote.cost, net: 5450, shipping: 9900, vatRate: 0, total: 5450 } };
  const invoice = documentFromQuote(buildDefaultDoc("invoice"), cheap, "FA-2026-008");
  expect(computeDocTotals(invoice).grandTotal).toBe(5450);
});

test("a price that doesn't divide into whole hundredths stands on one line for all pieces", () => {
  const odd = { ...quote, job: { ...quote.job, qty: 3 } };
  const [prints] = documentFromQuote(buildDefaultDoc("invoice"), odd, "").items;
  const name = "3D tisk — Krabička, 3 ks (PETG černá), včetně: 4× Magnet";
  expect(prints).toEqual({ name, qty: 1, unit: "kpl", unitPrice: 1000 });
});

test("a workshop that pays tax finds it inside the calculator's final price", () => {
  const simple: QuoteRecord = { ...quote, cost: { used: 40, total: 10_000 } };
  const invoice = documentFromQuote(buildDefaultDoc("invoice", { profile: { vatRate: 21 } }), simple, "");
  // 21 % of 82.64 are 17.35, and of 82.65 they are 17.36: no price to which the tax is added comes to 100.
  expect(computeDocTotals(invoice)).toMatchObject({ afterDiscount: 8264, vatAmt: 1736, grandTotal: 10_000 });
});

test("an agreed price stays what it is at every rate of tax, and its lines can be added up", () => {
  const line = (qty: number, unitPrice: number) => ({ name: "Díl", qty, unit: "ks", unitPrice });
  const made = documentFromQuote(buildDefaultDoc("invoice"), quote, "");
  const written = [
    made,
    { ...made, discountPct: 15 },
    { ...made, items: [line(3, 33.33), line(7, 0.335), line(1, -9)] },
  ];
  for (const invoice of written) {
    const { grandTotal } = computeDocTotals(invoice);
    const changed = [21, 12, 0, 21].reduce((before, rate) => {
      const after = withTaxRate(before, rate);
      const { afterDiscount, vatAmt } = computeDocTotals(after);
      expect([after.vatRate, computeDocTotals(after).grandTotal]).toEqual([rate, grandTotal]);
      expect(Math.abs((afterDiscount * rate) / 100 - vatAmt)).toBeLessThan(1.5);
      return after;
    }, invoice);
    expect(changed.items.map(({ qty, name }) => [qty, name])).toEqual(
      invoice.items.map(({ qty, name }) => [qty, name]),
    );
  }
  expect(withTaxRate(withTaxRate(made, 0), 21).items).toEqual(made.items);
  // Nobody has agreed on what was only typed.
  expect(computeDocTotals(withTaxRate({ ...buildDefaultDoc("invoice"), items: [line(1, 100)] }, 21)).grandTotal).toBe(
    12_100,
  );
});

test("an invoice is a tax document when there is tax on it, whatever the workshop pays by now", () => {
  const fresh = buildDefaultDoc("invoice", { profile: { vatRate: 0 } });
  const invoice = documentFromQuote(fresh, quote, "");
  const plain = withTaxRate(invoice, 0);
  expect([fresh, invoice, plain, withTaxRate(plain, 12)].map(({ docTitle }) => docTitle)).toEqual([
    "Faktura",
    "Faktura — daňový doklad",
    "Faktura",
    "Faktura — daňový doklad",
  ]);
  expect(withTaxRate({ ...invoice, docTitle: "Invoice" }, 0).docTitle).toBe("Invoice");
});

test("only a deposit of which somebody has said that it came is taken off", () => {
  const request = { ...documentFromQuote(buildDefaultDoc("deposit"), quote, "ZF-2026-001"), depositPct: 40 };
  const asked = withDocument(quote, request);
  expect(withDocument(asked, request)).toBe(asked);
  const invoice = documentFromQuote(buildDefaultDoc("invoice"), asked, "FA-2026-001");
  const toPay = (order: QuoteRecord, document = invoice) => {
    const followed = { ...document, order };
    return [computeDocTotals(followed).depositAmt, asksForPayment(followed)];
  };
  for (const status of ["approved", "printing", "done"] as const)
    expect(toPay({ ...asked, status })).toEqual([139_150, true]);

  const [{ number, deposit } = { number: "", deposit: 0 }] = openDeposits(asked, {});
  const said = withCame(asked, deposit, number);
  expect(toPay(said)).toEqual([83_490, true]);
  expect(toPay(withCame(said, 0, number), invoice)).toEqual([139_150, true]);
  expect(toPay({ ...said, status: "paid" })).toEqual([0, false]);
  // What somebody has just typed on the invoice stands.
  expect(toPay(said, { ...invoice, paidDeposit: 100 })).toEqual([129_150, true]);

  // A second request asks for more, and sending the first one again doesn't send its money back.
  const second = withDocument(said, { ...request, docNumber: "ZF-2026-002", depositPct: 10 });
  expect([toPay(second)[0], openDeposits(second, {})]).toMatchObject([83_490, [{ deposit: 13_915 }]]);
  expect(toPay(withDocument(said, { ...request, depositPct: 50 }))[0]).toBe(83_490);
  const bothCame = withCame(second, 69_573, "ZF-2026-002");
  expect(toPay(withDocument(bothCame, { ...request, depositPct: 50 }))[0]).toBe(69_577);
  // A request asks for what is missing of its own deposit.
  const requests = [request, { ...request, docNumber: "ZF-2026-002" }];
  expect(requests.map((each) => asksForPayment({ ...each, order: second }))).toEqual([false, true]);
  const partly = withCame(asked, 50_000, number);
  expect(toPay(partly, request)).toEqual([5660, true]);
  expect(withDocument(partly, { ...request, order: partly }).documents).toEqual(partly.documents);
  const refused = withCame(asked, 0, number);
  expect(openDeposits(withDocument(refused, request), {})).toMatchObject([{ deposit: 55_660 }]);

  // Two requests that nobody has spoken of are two questions; what has come in all answers both.
  const twice = withDocument(asked, { ...request, docNumber: "ZF-2026-002" });
  const answered = [withCame(twice, 0, "ZF-2026-002"), withCame(twice, 55_660, number)];
  const open = [twice, ...answered, second].map((order) => openDeposits(order, {}).length);
  expect(open).toEqual([2, 0, 1, 1]);

  const whole = withCame(asked, 139_150, number);
  expect(toPay(whole)).toEqual([0, false]);
});

test("a deposit request that an older version noted when somebody looked at it was never sent", () => {
  const order = { ...quote, documents: [{ number: "ZF-2026-001", deposit: 100 }] };
  const paper = { number: "ZF-2026-001", at: "2026" };
  const issued = { to: "Anna", on: "1. 3. 2026", said: "" };
  expect(openDeposits(order, { a: paper })).toEqual([]);
  expect([{}, { a: { ...paper, issued } }].map((papers) => openDeposits(order, papers)[0]?.deposit)).toEqual([
    100, 100,
  ]);
});

const at = (unitPrice: number) => ({ items: [{ name: "Díl", qty: 1, unit: "ks", unitPrice }], vatRate: 0 });
const sums = (order: QuoteRecord) => [order.status, totalOf(order), cameOf(order)];

test("only the first offer and an answer say what an order costs, and every later paper follows", () => {
  const offer = documentFromQuote(buildDefaultDoc("quote"), quote, "NA-2026-001");
  const offered = withDocument(quote, { ...offer, ...at(900) });
  expect(computeDocTotals(documentFromQuote(buildDefaultDoc("invoice"), offered, "")).grandTotal).toBe(90_000);
  expect(totalOf(withDocument({ ...quote, status: "sent" }, { ...offer, ...at(900) }))).toBe(139_150);
  const other = { ...offer, docNumber: "NA-2026-002", ...at(1200) };
  const half = { ...documentFromQuote(buildDefaultDoc("invoice"), offered, "FA-2026-001"), ...at(450) };
  const papers: StudioDocument[] = [other, { ...other, bills: "order" }, half, { ...half, bills: "part" }];
  expect(papers.map((paper) => totalOf(withDocument(offered, paper)))).toEqual([90_000, 120_000, 90_000, 90_000]);
});

test("a paid order is open again when it costs something else, and the money stays what has come", () => {
  const paid: QuoteRecord = { ...quote, status: "paid", finished: true };
  const invoice = documentFromQuote(buildDefaultDoc("invoice"), paid, "FA-2026-001");
  const more: StudioDocument = { ...invoice, ...at(1500), bills: "order" };
  const due = (document: StudioDocument, order: QuoteRecord) => computeDocTotals({ ...document, order }).depositAmt;
  const raised = withDocument(paid, more);
  expect([due(more, paid), due(more, raised), due(invoice, paid)]).toEqual([10_850, 10_850, 0]);
  expect([paid, raised, withStatus(raised, "paid", 0)].map(sums)).toEqual([
    ["paid", 139_150, 139_150],
    ["done", 150_000, 139_150],
    ["paid", 150_000, 150_000],
  ]);
  const earlier: QuoteRecord = {
    ...{ ...paid, statusAt: "2026-01-01", agreed: { total: 150_000, at: "2026-01-02" } },
    documents: [{ number: "FA-2026-001", taken: 139_150, credit: 0, bills: "order" }],
  };
  // Whatever the clock of the device that says so.
  const again = [Date.now(), 0].map((now) => withStatus(earlier, "paid", now));
  expect([paid, earlier, ...again].map(shownStatus), "left paid").toEqual(["paid", "done", "paid", "paid"]);
  const beside: StudioDocument = { ...invoice, ...at(100), bills: "part", isExtra: true };
  expect([due(beside, paid), ...sums(withDocument(paid, beside))]).toEqual([10_000, "paid", 139_150, 139_150]);
});

test("money that is given back takes no deposit off, and lowers what its order costs", () => {
  const order = withCame(quote, 100, "ZF-2026-001");
  const invoice = documentFromQuote(buildDefaultDoc("invoice"), order, "FA-2026-002");
  const credit = { ...invoice, ...at(-50) };
  expect(computeDocTotals(credit)).toMatchObject({ depositAmt: -5000, paidAmt: 0 });
  const credited = withDocument(order, credit);
  expect([credited.agreed, totalOf(credited)]).toEqual([undefined, 134_150]);
  const next = documentFromQuote(buildDefaultDoc("invoice"), credited, "FA-2026-004");
  const part = withDocument(credited, { ...next, docNumber: "FA-2026-003", bills: "part" });
  expect([part, withDocument(part, next)].map(totalOf)).toEqual([134_150, 134_150]);
  const paid: QuoteRecord = { ...quote, status: "paid" };
  const dueAfter = (sum: number) => {
    const next = documentFromQuote(
      buildDefaultDoc("invoice"),
      withDocument(paid, { ...credit, ...at(sum) }),
      "FA-2026-005",
    );
    return computeDocTotals(next).depositAmt;
  };
  expect([-2000, -1391.5].map(dueAfter), "what was taken back as a whole is invoiced anew").toEqual([0, 139_150]);
});

test("an invoice of an older version may have taken the deposit off, unless it was only looked at", () => {
  const documents = [{ number: "ZF-2026-001", deposit: 100 }, { number: "NA-2026-001" }, { number: "FA-2026-001" }];
  const paper = { number: "FA-2026-001", at: "2026-12-24" };
  const issued = { to: "Anna", on: "24. 12. 2026", said: "" };
  expect(otherInvoice({ documents }, "FA-2026-002", { a: { ...paper, issued } })?.number).toBe("FA-2026-001");
  expect(otherInvoice({ documents }, "FA-2026-001", { a: { ...paper, issued } })).toBeUndefined();
  expect(otherInvoice({ documents }, "FA-2026-002", { a: paper })).toBeUndefined();
  // Somebody may have typed a number of another kind.
  const typed = [...documents.slice(0, 2), { number: "2026/15" }];
  expect(otherInvoice({ documents: typed }, "FA-2026-002", {})?.number).toBe("2026/15");
  const protocol = documentFromQuote(buildDefaultDoc("handover"), quote, "2026/16");
  expect(otherInvoice(withDocument({ ...quote, documents: [] }, protocol), "FA-2026-002", {})).toBeUndefined();
  // Two papers without a number aren't one.
  expect(otherInvoice({ documents: [{ number: "", taken: 100 }] }, "", {})?.taken).toBe(100);
});

test("a second invoice takes off what has come since the first one", () => {
  const first = { number: "FA-2026-001", taken: 100 };
  const came = { number: "ZF-2026-001", deposit: 100, paid: 100 };
  const later = { number: "ZF-2026-002", deposit: 50, paid: 150 };
  const left = (...documents: OrderDocument[]) => leftToTake({ documents }, "FA-2026-002");
  const next = { number: "FA-2026-003", taken: 100, credit: 0, bills: "order" } as const;
  expect([left(came, first, next), otherInvoice({ documents: [first, next] }, "", {})]).toEqual([0, next]);
  expect([left(came, first), left(came, first, later), left(came)]).toEqual([0, 50, 100]);
  const extra = { number: "FA-2026-004", taken: 50, credit: 0, bills: "part" } as const;
  expect(otherInvoice({ documents: [next, extra] }, "", {}), "the one that the next may replace").toBe(next);
});

test("money for something besides is no part of what has come for the order", () => {
  const order = withCame(quote, 10_000);
  const beside: StudioDocument = {
    ...documentFromQuote(buildDefaultDoc("invoice"), order, "FA-2026-001"),
    ...{ ...at(100), paidDeposit: 40, bills: "part", isExtra: true },
  };
  expect(leftToTake(withDocument(order, beside), "FA-2026-002")).toBe(10_000);
  // It was noted before anybody could know that, also over all the money of a paid order.
  const rests = [quote, { ...quote, status: "paid" as const }].map((before) => {
    const noted = { typed: 40, sum: 4000 - cameOf(before), wasPaid: before.status === "paid" };
    return sums(withoutDeposit(withCame(before, 4000), noted));
  });
  expect(rests).toEqual([
    ["draft", 139_150, 0],
    ["paid", 139_150, 139_150],
  ]);
});

test("a customer who has moved stands on the order's next paper as on the last one", () => {
  const written = withJob(documentFromQuote(buildDefaultDoc("invoice"), quote, "FA-2026-001"), false);
  const moved = {
    customerName: "Jana Malá s.r.o.",
    customerAddress: "Nová 2, Praha · IČO: 12345678",
    customerContact: "777 123 456",
  };
  const order = withDocument(quote, { ...written, ...moved });
  const { name, address, ico, phone } = order.customer!;
  expect([name, address, ico, phone]).toEqual(["Jana Malá s.r.o.", "Nová 2, Praha", "12345678", "777 123 456"]);
  expect(documentFromQuote(buildDefaultDoc("handover"), order, "PP-2026-001")).toMatchObject(moved);
  expect(order.job.client, "on the order's own pages").toBe(name);
  const typed = {
    ...moved,
    customerAddress: "Nová 2\nPraha\nIČO 12345678",
    customerContact: "777 123 456 / jana@example.cz",
  };
  const customer = { name, address, ico, phone, email: "jana@example.cz" };
  expect(withDocument(quote, { ...written, ...typed }).customer, "on lines of their own").toEqual(customer);
  const taxed = { ...moved, customerAddress: "Nová 2 · IČO: 12345678 · DIČ: CZ12345678" };
  expect(customerOn(withDocument(quote, { ...written, ...taxed })).customerAddress).toBe(
    "Nová 2 · DIČ: CZ12345678 · IČO: 12345678",
  );
  const beside = { ...moved, customerAddress: "Nová 2", customerContact: "777 123 456, IČ 12345678" };
  expect(withDocument(quote, { ...written, ...beside }).customer).toMatchObject({ ico, phone, address: "Nová 2" });
  expect(withDocument(quote, { ...written, customerName: "" }).job.client).toBe("Malá");
  // An older paper that is printed once more says nothing new.
  expect(withDocument(order, written).customer).toBe(order.customer);
  const corrected = { ...written, customerContact: "602 000 000" };
  expect(withDocument(order, corrected).customer, "nor by its other fields").toEqual({
    ...order.customer,
    phone: "602 000 000",
  });
});

test("a paid order is not asked for again, and a quote keeps its currency", () => {
  const invoice = documentFromQuote(buildDefaultDoc("invoice"), { ...quote, status: "paid", currency: "EUR" }, "");
  expect([asksForPayment(invoice), invoice.currency]).toEqual([false, "EUR"]);
});

test("the job sheet says how to print, and lists the parts without prices", () => {
  const sheet = documentFromQuote(buildDefaultDoc("jobsheet"), quote, "ZL-2026-001");
  expect(sheet.showPrices).toBe(false);
  expect(sheet.subject).toBe("Výroba: Krabička");
  expect(sheet.intro).toBe("Tiskárna: Tiskárna 1 · vrstva 0,2 mm · výplň 0 % · celkem ~150 g · tisk ~2 h 30 min");
  expect(sheet.items.map(({ name, qty }) => `${qty}× ${name}`)).toEqual([
    "4× Víko — PETG černá (~13 g, 30 min)",
    "4× Dno (~25 g)",
    "5× Magnet",
  ]);
});

test("a quote of the calculator knows neither parts nor tax", () => {
  const { parts, extras, customer, settings, ...rest } = quote;
  const simple: QuoteRecord = { ...rest, cost: { used: 40, total: 10_000 }, spool: { id: 1, label: "PLA" } };
  const items = (id: TemplateId) => documentFromQuote(buildDefaultDoc(id), simple, "").items;
  expect(items("quote")).toEqual([{ name: "3D tisk — Krabička (PLA)", qty: 4, unit: "ks", unitPrice: 25 }]);
  expect(items("handover")).toEqual([{ name: "Krabička — PLA", qty: 4, unit: "ks", unitPrice: 0 }]);
});

test("the newest quotes are offered", () => {
  const made = (id: number) => ({
    ...quote,
    id,
    createdAt: `2026-03-${id}`,
    job: { ...quote.job, job: id === 40 ? "" : "Víko" },
  });
  const offered = quotesToPick(Array.from({ length: 30 }, (_, i) => made(i + 11)));
  expect(offered).toHaveLength(25);
  expect(offered.slice(0, 2)).toEqual([
    { id: 40, text: "Nabídka #1 (Malá)" },
    { id: 39, text: "Víko (Malá)" },
  ]);
});
