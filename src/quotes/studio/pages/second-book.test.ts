import { expect, test, vi } from "vitest";
import { cameOf, openDeposits, totalOf, withCame, withOffer, withStatus } from "../../../core/model/orders.ts";
import { joinByKind } from "../../../core/model/record-joins.ts";
import type { QuoteRecord } from "../../../core/model/workshop-records.ts";
import type { Workshop } from "../../../workshop/workshop-interface.ts";
import { depositQuestion, excessQuestion, leavingPaid, settled } from "../../documents/paper-questions.ts";
import { asksForPayment } from "./balance.ts";
import { buildDefaultDoc } from "./default-documents.ts";
import { documentFromQuote, withDocument } from "./from-quote.ts";
import type { StudioDocument } from "./studio-document.ts";
import { computeDocTotals } from "./totals.ts";

const person = vi.hoisted(() => ({ answer: (_title: string, _text: string): string => "" }));
vi.mock("../../../core/platform/dialogs.ts", () => ({
  trelmoChoose: async (title: string, text: string) => person.answer(title, text),
}));

/** The same walk for the same seed. */
function walk(seed: number) {
  let state = seed;
  return (count: number) => {
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31;
    return Math.floor((state / 2 ** 31) * count);
  };
}

test("whatever was asked for, paid, answered and printed again, the invoice asks for the rest", () => {
  for (let seed = 1; seed <= 1000; seed++) {
    const pick = walk(seed);
    const price = 10_000 + pick(90_000);
    const cost = { used: 1, total: price };
    let order: QuoteRecord = { id: 1, createdAt: "", status: "sent", job: { job: "Hák", qty: 1, hours: 1 }, cost };
    /** What the customer has paid by each request, kept beside the app. */
    const book = new Map<string, number>();
    const isOpen = (number: string) => openDeposits(order, {}).some((open) => open.number === number);
    const received = () => [...book.values()].reduce((sum, paid) => sum + paid, 0);
    const requests = new Map<string, ReturnType<typeof documentFromQuote>>();

    const print = (number: string) => {
      const request = requests.get(number) ?? documentFromQuote(buildDefaultDoc("deposit"), order, number);
      requests.set(number, { ...request, depositPct: 10 + pick(91) });
      order = withDocument(order, requests.get(number)!);
    };
    const pay = (number: string) => {
      const request = { ...requests.get(number)!, order };
      const asked = asksForPayment(request) ? computeDocTotals(request).depositAmt : 0;
      if (isOpen(number) && !book.has(number) && received() + asked <= price) book.set(number, asked);
    };
    const answer = () => {
      let paid = cameOf(order);
      for (const { number } of openDeposits(order, {})) {
        paid += book.get(number) ?? 0;
        order = withCame(order, paid, number);
      }
    };

    for (let step = 0; step < 8; step++) {
      const known = [...requests.keys()][pick(requests.size)];
      const act = pick(4);
      if (!known || act === 0) print(`ZF-${requests.size + 1}`);
      else if (act === 1) pay(known);
      else if (act === 2) answer();
      // What is on its way is answered first.
      else if (!(book.has(known) && isOpen(known))) print(known);
    }
    answer();
    const invoice = documentFromQuote(buildDefaultDoc("invoice"), order, "FA-1");
    expect(computeDocTotals(invoice).depositAmt, `seed ${seed}`).toBe(price - received());
  }
});

test("whoever answers truthfully is told what is left to pay, whatever was asked for, paid, raised and given back", async () => {
  for (let seed = 1; seed <= 500; seed++) {
    const pick = walk(seed);
    const book = { costs: 10_000 + pick(20_000), came: 0 };
    const cost = { used: 1, total: book.costs };
    let order: QuoteRecord = { id: 1, createdAt: "", status: "draft", job: { job: "Hák", qty: 1, hours: 1 }, cost };
    const workshop = {
      currencyOf: () => "CZK",
      update: async (_: string, __: number, change: (stored: QuoteRecord) => QuoteRecord) => (order = change(order)),
    } as unknown as Workshop;
    /** What the customer still has to pay by each request. */
    const asked = new Map<string, number>();
    let isReturned = false;
    person.answer = (title, text) => {
      if (title.startsWith("Je přeplatek")) return isReturned ? "Vrácený" : "Nevrácený";
      if (title.startsWith("Přišly peníze")) return "Přišly";
      return [...asked.keys()].some((number) => text.includes(`${number}.`)) ? "Nepřišla" : "Přišla";
    };
    const paper = (id: "deposit" | "invoice", number: string, cents?: number): StudioDocument => ({
      ...documentFromQuote(buildDefaultDoc(id), order, number),
      ...(cents && { items: [{ name: "Díl", qty: 1, unit: "ks", unitPrice: cents / 100 }], bills: "order" }),
    });
    const deposits = (isFinal: boolean) => () => [depositQuestion(workshop, order, { isFinal })];

    for (let step = 1; step <= 8; step++) {
      const acts = [
        async function offer() {
          await settled({ questions: deposits(false) });
          order = withOffer(order);
        },
        async function request() {
          await settled({ questions: () => [...deposits(false)(), excessQuestion(workshop, order)] });
          if (pick(2)) book.costs += 1000;
          const request = { ...paper("deposit", `ZF-${step}`, book.costs), depositPct: 10 + pick(90) };
          const { depositAmt } = computeDocTotals({ ...request, order });
          order = withDocument(order, request);
          if (depositAmt > 0) asked.set(`ZF-${step}`, depositAmt);
        },
        function pay() {
          const [number, sum] = [...asked][pick(asked.size)] ?? ["", 0];
          if (book.came + sum > book.costs) return;
          book.came += sum;
          asked.delete(number);
        },
        function payAll() {
          // What comes now is for all that was asked for. What was too much stays.
          if (book.came < book.costs) asked.clear();
          book.came = Math.max(book.came, book.costs);
          order = withStatus(order, "paid", step);
        },
        async function goOn() {
          const change = await leavingPaid(workshop, order, "printing");
          if (order.status === "paid" && change) order = withStatus(change(order), "printing", step);
        },
        async function giveBack() {
          if (book.costs < 5000) return;
          await settled({ questions: deposits(true) });
          asked.clear();
          isReturned = pick(2) > 0;
          const credit = paper("invoice", `FA-${step}`, -1000);
          await settled({ questions: () => [excessQuestion(workshop, order, withDocument(order, credit))] });
          order = withDocument(order, credit);
          book.costs -= 1000;
          if (isReturned) book.came = Math.min(book.came, book.costs);
        },
      ];
      await acts[pick(acts.length)]?.();
    }
    await settled({ questions: () => [...deposits(true)(), excessQuestion(workshop, order)] });
    expect(computeDocTotals(paper("invoice", "FA-9")).depositAmt, `seed ${seed}`).toBe(book.costs - book.came);
  }
});

test("whatever two devices do with an order, it asks for what it costs without what has come", () => {
  const cost = { used: 1, total: 32_500 };
  const offer = { number: "NA-1", taken: 0 };
  const first: QuoteRecord = {
    ...{ id: 1, createdAt: "", status: "sent", job: { job: "Hák", qty: 1, hours: 1 }, cost, documents: [offer] },
  };
  for (let seed = 1; seed <= 1000; seed++) {
    const pick = walk(seed);
    const sum = () => 100 * (50 + pick(200));
    const book = { costs: cost.total, came: 0, isNew: false };
    let common = first;
    const devices = [first, first];
    const meet = () => {
      const [later, earlier] = pick(2) ? devices : devices.toReversed();
      common = joinByKind("s:quotes:1", { common, later, earlier }).value as QuoteRecord;
      devices.fill(common);
      book.isNew = false;
    };
    for (let step = 1; step <= 8; step++) {
      const now = step * 1000;
      const device = pick(2);
      const order = devices[device] as QuoteRecord;
      const [costs, came, isPaid] = [totalOf(order), cameOf(order), order.status === "paid"];
      const invoice = (cents: number, said: Partial<StudioDocument> = {}) => {
        const items = [{ name: "Díl", qty: 1, unit: "ks", unitPrice: cents / 100 }];
        const paper = { ...documentFromQuote(buildDefaultDoc("invoice"), order, `FA-${step}`), items, ...said };
        devices[device] = withDocument(order, paper, now);
        return computeDocTotals(paper).depositAmt;
      };
      const acts = [
        meet,
        function agree() {
          book.costs = sum();
          invoice(book.costs, { bills: "order" });
        },
        () => expect(invoice(7700, { bills: "part", isExtra: true })).toBe(7700),
        () => expect(invoice(costs / 2, { bills: "part" })).toBeLessThanOrEqual(Math.max(0, costs - came)),
        function deposit() {
          const paid = Math.min(sum(), costs - came, book.costs - book.came);
          // Nobody can tell whether it is a part of all the money, of which the other device has heard.
          if (paid <= 0 || book.isNew) return;
          book.came += paid;
          devices[device] = withCame(order, came + paid, `ZF-${step}`, now);
        },
        function payAll() {
          if (came >= costs || came !== book.came) return;
          book.came = costs;
          book.isNew = true;
          devices[device] = withStatus(order, "paid", now);
        },
        function goOn() {
          if (isPaid) devices[device] = withStatus(withCame(order, came), "printing", now);
        },
        function credit() {
          if (devices[0] !== devices[1] || costs < 2000) return;
          book.costs -= 1000;
          // What is given back of all the money has gone.
          if (isPaid) book.came -= 1000;
          invoice(-1000);
          meet();
        },
      ];
      acts[pick(acts.length)]?.();
    }
    meet();
    const last = documentFromQuote(buildDefaultDoc("invoice"), common, "FA-9");
    expect(computeDocTotals(last).depositAmt, `seed ${seed}`).toBe(book.costs - book.came);
  }
});

test("money that hasn't come after all, as two devices say, is missing once", () => {
  const order: QuoteRecord = { id: 1, createdAt: "", cost: { used: 1, total: 32_500 } } as QuoteRecord;
  const common = withStatus(order, "paid", 1000);
  const [later, earlier] = [withStatus(common, "printing", 3000), withStatus(common, "approved", 2000)];
  expect(cameOf(joinByKind("s:quotes:1", { common, later, earlier }).value as QuoteRecord)).toBe(0);
});

test("a credit note counts beside the invoice that another device has written meanwhile", () => {
  const cost = { used: 1, total: 32_500 };
  const common: QuoteRecord = { id: 1, createdAt: "", status: "sent", job: { job: "Hák", qty: 1, hours: 1 }, cost };
  const invoice = documentFromQuote(buildDefaultDoc("invoice"), common, "FA-1");
  const items = [{ name: "Sleva", qty: 1, unit: "ks", unitPrice: -50 }];
  const credited = withDocument(common, { ...invoice, docNumber: "FA-2", items });
  const sides = [
    withDocument(common, invoice),
    withDocument(credited, documentFromQuote(buildDefaultDoc("quote"), credited, "NA-1")),
  ] as const;
  const join = (later: QuoteRecord, earlier: QuoteRecord) =>
    joinByKind("s:quotes:1", { common, later, earlier }).value as QuoteRecord;
  for (const [later, earlier] of [sides, sides.toReversed()] as const) {
    const joined = join(later, earlier);
    // A device that didn't hear that its changes have arrived joins them once more.
    const again = sides.flatMap((side) => [join(side, joined), join(joined, side)]);
    expect([joined, ...again].map(totalOf)).toEqual(Array(5).fill(27_500));
  }
});

test("what three devices have heard of, each of another deposit, has all come", () => {
  const common = { id: 1, createdAt: "", status: "sent", cost: { used: 1, total: 32_500 } } as QuoteRecord;
  const heard = ["ZF-1", "ZF-2", "ZF-3"].map((number, at) => withCame(common, 1000 * (at + 1), number));
  const join = (earlier: QuoteRecord, later: QuoteRecord) =>
    joinByKind("s:quotes:1", { common, later, earlier }).value as QuoteRecord;
  expect([heard, heard.toReversed()].map((orders) => cameOf(orders.reduce(join)))).toEqual([6000, 6000]);
});
