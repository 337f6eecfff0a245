import { expect, test } from "vitest";
import type { ActivePrinter } from "./bed-fit.ts";
import { timeFactorOf } from "./nozzle.ts";
import { withTotal } from "./orders.ts";
import { joinByKind, standingPrices } from "./record-joins.ts";
import { withPctUsed, withUse } from "./stock-rules.ts";
import { abridged } from "./three-way-join.ts";
import type { QuoteRecord } from "./workshop-records.ts";

const at = (day: number) => new Date(Date.UTC(2030, 0, day)).toISOString();
const use = (by: number, grams: number) => ({ by, at: at(by), grams });
const spool = { id: 7, label: "PLA", material: "PLA", priceCents: 0, qty: 2, net: 1000, left: 500, note: "", _mod: 1 };
const used = (...uses: ReturnType<typeof use>[]) => uses.reduce(withUse, { ...spool, left: 900 });
const order = { id: 1, createdAt: at(1), status: "draft", job: { qty: 1 }, cost: { total: 100 }, _mod: 1 };
const magnet = { id: "m", name: "Magnet", priceCents: 300, stock: 20 };
const card = { shopName: "Dílna", currency: "CZK", labor: 300, kwh: 6, markup: 10 };
const euros = { ...card, currency: "EUR", firstCurrency: "CZK" };
const model = (name: string) => ({ bodies: [{ name }] });
const project = { id: "a", name: "Krabička", document: model("0"), updatedAt: at(1) };

interface Case {
  key: string;
  common?: object;
  later: object;
  earlier: object;
  /** What the joined record must hold. */
  joined: object;
  /** Why something was named, and what. */
  named?: string[];
}

test.each<[string, Case]>([
  [
    "bought and dried on one device, printed on the other",
    {
      key: "s:spools:7",
      common: spool,
      later: { ...spool, left: 400, uses: [use(3, 100)], _mod: 9 },
      earlier: { ...spool, qty: 12, dryLog: [{ at: at(2) }], driedAt: at(2), note: "sleva", _mod: 5 },
      joined: { qty: 12, left: 400, driedAt: at(2), dryLog: [{ at: at(2) }], note: "sleva", _mod: 9 },
    },
  ],
  [
    "the print that both have logged when they finished the same order",
    {
      key: "s:prints:1",
      later: { id: 1, createdAt: at(3), job: "Držák", pct: 5, hours: 2, status: "ok", quoteId: 1, _mod: 9 },
      earlier: { id: 1, createdAt: at(2), job: "Držák", pct: 5, hours: 2, status: "ok", quoteId: 1, _mod: 5 },
      joined: { createdAt: at(3), hours: 2 },
    },
  ],
  [
    "the same order finished on both is taken off once, and more than the open spool holds comes from the next one",
    {
      key: "s:spools:7",
      common: spool,
      later: { ...spool, left: 100, uses: [use(3, 400)] },
      earlier: { ...spool, qty: 1, left: 900, uses: [use(3, 400), use(4, 200)] },
      joined: { qty: 1, left: 900, uses: [{ by: 3 }, { by: 4 }] },
    },
  ],
  [
    "a tenth of the spool used on either device, as the same press says on both",
    {
      key: "s:spools:7",
      common: spool,
      later: withPctUsed(spool, 10, { by: 3, at: at(3) }),
      earlier: withPctUsed(spool, 10, { by: 2, at: at(2) }),
      joined: { qty: 2, left: 300 },
    },
  ],
  [
    "two devices that were a summer apart, one of which was months ahead for a day",
    {
      key: "s:spools:7",
      common: used(use(1, 10)),
      later: used(use(1, 10), use(10, 20), use(60, 30)),
      earlier: used(use(1, 10), use(11, 40), use(400, 50), use(50, 60), use(61, 70)),
      joined: { qty: 2, left: 620 },
    },
  ],
  [
    "dried once more by a clock that is right, after one that was ahead",
    {
      key: "s:spools:7",
      common: { ...spool, driedAt: at(90) },
      later: { ...spool, driedAt: at(90), note: "sleva" },
      earlier: { ...spool, driedAt: at(5) },
      joined: { driedAt: at(5), note: "sleva" },
    },
  ],
  [
    "a backup from before an order brings back what the order took, and the next one is taken off that",
    {
      key: "x:extras",
      common: [{ ...magnet, stock: 12, uses: [{ by: 3, at: at(3), count: 8 }] }],
      later: [magnet],
      earlier: [
        {
          ...magnet,
          stock: 10,
          uses: [
            { by: 3, at: at(3), count: 8 },
            { by: 4, at: at(4), count: 2 },
          ],
        },
      ],
      joined: [{ stock: 18, uses: [{ by: 4 }] }],
    },
  ],
  [
    "a form saved for one field leaves the others empty, which is no entry",
    {
      key: "s:spools:7",
      common: { ...spool, note: undefined },
      later: { ...spool, qty: 5, calibration: { nozzle: null, bed: null }, printTemp: "" },
      earlier: { ...spool, note: "sušit", calibration: { nozzle: 215, bed: null }, printTemp: "200 °C" },
      joined: { qty: 5, note: "sušit", calibration: { nozzle: 215, bed: null }, printTemp: "200 °C" },
    },
  ],
  [
    "both have typed another count of the same shelf",
    {
      key: "x:extras",
      common: [magnet],
      later: [{ ...magnet, stock: 120 }],
      earlier: [{ ...magnet, stock: 30 }],
      joined: [{ stock: 130 }],
      named: ["sum Magnet.stock"],
    },
  ],
  [
    "both have counted the same, and one knows another price",
    {
      key: "x:extras",
      common: [magnet],
      later: [{ ...magnet, stock: 17 }],
      earlier: [{ ...magnet, stock: 17, priceCents: 1 }],
      joined: [{ stock: 17, priceCents: 1 }],
    },
  ],
  [
    "deleted on one side, untouched on the other",
    { key: "x:extras", common: [magnet], later: [], earlier: [magnet], joined: [] },
  ],
  [
    "deleted on one side, edited on the other",
    {
      key: "x:extras",
      common: [magnet],
      later: [],
      earlier: [{ ...magnet, stock: 9 }],
      joined: [{ stock: 9 }],
      named: ["deleted Magnet"],
    },
  ],
  [
    "a customer's new address, another one's telephone, and a new customer",
    {
      key: "x:customers",
      common: [
        { name: "A", address: "1" },
        { name: "B", phone: "" },
      ],
      later: [{ name: "C" }, { name: "A", address: "1" }, { name: "B", phone: "777" }],
      earlier: [
        { name: "a", address: "2" },
        { name: "B", phone: "" },
      ],
      joined: [{ name: "C" }, { address: "2" }, { phone: "777" }],
    },
  ],
  [
    "the footer from one device, the account from the other, and a colour from both",
    {
      key: "x:quoteDesign",
      common: { iban: "1", footerNote: "", accent: "#000000" },
      later: { iban: "1", footerNote: "Díky", accent: "#111111" },
      earlier: { iban: "2", footerNote: "", accent: "#222222" },
      joined: { iban: "2", footerNote: "Díky", accent: "#111111" },
      named: ["both accent"],
    },
  ],
  [
    "rates in crowns never become as many euros, however late they were typed",
    {
      key: "x:profile",
      common: card,
      later: { ...card, labor: 350, markup: 15 },
      earlier: { ...euros, kwh: 0.25 },
      joined: { currency: "EUR", firstCurrency: "CZK", labor: 300, kwh: 0.25, markup: 15 },
      named: ["currency labor"],
    },
  ],
  [
    "euros are chosen on one device, on the other tried and left again: the rates are in the currency that stands",
    {
      key: "x:profile",
      common: card,
      later: { ...card, firstCurrency: "CZK", labor: 350 },
      earlier: { ...euros, labor: 12 },
      joined: { currency: "EUR", labor: 12 },
      named: ["currency labor", "both currency"],
    },
  ],
  [
    "two rates in the same currency",
    {
      key: "x:profile",
      common: card,
      later: { ...card, labor: 350 },
      earlier: { ...card, kwh: 7 },
      joined: { labor: 350, kwh: 7 },
    },
  ],
  [
    "the status that was chosen last stands, and nobody takes back that an order is finished or has an invoice",
    {
      key: "s:quotes:1",
      common: { ...order, finished: true, documents: [{ number: "FA-1" }] },
      later: { ...order, status: "printing", statusAt: at(3), documents: [{ number: "FA-2" }], _mod: 9 },
      earlier: { ...order, status: "paid", statusAt: at(5), finished: true, documents: [{ number: "FA-1" }], _mod: 5 },
      joined: { status: "paid", finished: true, documents: [{ number: "FA-2" }, { number: "FA-1" }] },
      named: ["both statusAt"],
    },
  ],
  [
    "a deposit that was corrected before the other device changed the status, with an invoice that only one has",
    {
      key: "s:quotes:1",
      common: { ...order, documents: [{ number: "ZF-1", deposit: 49_900 }] },
      later: {
        ...order,
        status: "printing",
        statusAt: at(5),
        documents: [{ number: "ZF-1", deposit: 49_900 }],
        _mod: 9,
      },
      earlier: { ...order, documents: [{ number: "ZF-1", deposit: 69_860 }, { number: "FA-1" }], _mod: 5 },
      joined: { status: "printing", documents: [{ number: "ZF-1", deposit: 69_860 }, { number: "FA-1" }] },
    },
  ],
  [
    "a price that was agreed after another one by a clock that is behind outlives a backup from before",
    {
      key: "s:quotes:1",
      later: { ...order, agreed: { total: 500, at: at(5) } },
      earlier: withTotal({ ...order, agreed: { total: 500, at: at(5) } } as QuoteRecord, 600, 0, Date.parse(at(2))),
      joined: { agreed: { total: 600 } },
      named: ["both agreed"],
    },
  ],
  [
    "an order's price stays with all that it was reckoned from",
    {
      key: "s:quotes:1",
      common: order,
      later: { ...order, job: { qty: 2 }, cost: { total: 200 } },
      earlier: { ...order, extras: [{ name: "Magnet" }], cost: { total: 130 } },
      joined: { job: { qty: 2 }, cost: { total: 200 } },
      named: ["both cost"],
    },
  ],
  [
    "a renamed project keeps what was modelled elsewhere",
    {
      key: "p:a",
      common: project,
      later: { ...project, name: "Organizér", updatedAt: at(9) },
      earlier: { ...project, document: model("1"), updatedAt: at(5) },
      joined: { name: "Organizér", document: model("1"), updatedAt: at(9) },
    },
  ],
  [
    "with nothing in common all entries of both lists stay",
    {
      key: "x:customers",
      later: [{ name: "A", address: "1" }],
      earlier: [{ name: "B" }, { name: "a", address: "2" }],
      joined: [{ name: "B" }, { name: "A", address: "1" }],
      named: ["both A.name", "both A.address"],
    },
  ],
])("%s", (_, { key, common, later, earlier, joined, named = [] }) => {
  const { value, disputes } = joinByKind(key, { common: abridged(common), later, earlier });
  expect(value).toMatchObject(joined);
  expect(disputes.map(({ why, path }) => `${why} ${path.join(".")}`)).toEqual(named);
});

test("a time factor from before estimates followed the nozzle isn't taken for one that was learned since", () => {
  const printer = { id: 1, name: "Jemná", nozzle: 0.2, timeFactor: 3 };
  const learned = { ...printer, timeFactor: 1.1, isTimedByNozzle: true };
  const joined = (later: object, earlier: object) =>
    timeFactorOf(joinByKind("s:printers:1", { common: undefined, later, earlier }).value as ActivePrinter);
  expect([joined(printer, learned), joined(learned, printer)]).toEqual([1, 1.1]);
});

test("a spool that was priced in crowns has no price in a workshop that reckons in euros by now", () => {
  const prices = standingPrices({ common: card, later: card, earlier: euros });
  expect(prices).toBe("earlier");
  const sides = { common: undefined, later: { ...spool, priceCents: 49_900 }, earlier: {} };
  const { value, disputes } = joinByKind("s:spools:7", sides, { prices });
  expect(value).toMatchObject({ ...spool, priceCents: 0 });
  expect(disputes).toEqual([{ why: "currency", path: ["priceCents"], stands: undefined, lost: 49_900 }]);
  // Nobody has to enter again what never had a price, or has lost it already.
  expect(joinByKind("s:spools:7", { ...sides, later: spool }, { prices }).disputes).toEqual([]);
  const edited = { common: spool, later: { ...spool, priceCents: 45_000, note: "nová" }, earlier: spool };
  expect(joinByKind("s:spools:7", edited, { prices }).value).toMatchObject({ priceCents: 0, note: "nová" });
  const printed = { common: undefined, later: undefined, earlier: { ...spool, uses: [use(3, 100)] } };
  expect(joinByKind("s:spools:7", printed, { prices: "later" }).value).toMatchObject({ uses: [{ by: 3 }] });
});
