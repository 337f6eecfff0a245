/**
 * What met, and of what only one could stay, in the person's words. A record knows when it was changed, but not which of its
 * fields: so a note says what stands and what gave way, and never which of the two is newer.
 */
import { isRecord } from "./checks.ts";
import { type Currency, cents, currency as money } from "./money.ts";
import { czechNumber } from "./numbers.ts";
import {
  type Bookkeeping,
  CUSTOMERS,
  EXTRAS,
  isList,
  kindOf,
  type NamedRecord,
  PROFILE,
  QUOTE_DESIGN,
  type RecordKind,
} from "./record-joins.ts";
import type { RecordKey } from "./shared-records.ts";
import type { Dispute } from "./three-way-join.ts";
import {
  finishLabels,
  labelOf,
  qualityLabels,
  quoteStatusLabels,
  reasonLabels,
  statusLabels,
} from "./workshop-labels.ts";

const RECORDS: Readonly<Record<Exclude<RecordKind, Bookkeeping>, (title: string) => string>> = {
  p: (title) => `Projekt „${title}“`,
  l: (title) => `Díl v knihovně „${title}“`,
  "s:spools": (title) => `Cívka „${title}“`,
  "s:printers": (title) => `Tiskárna „${title}“`,
  "s:prints": (title) => `Zapsaný tisk „${title}“`,
  "s:quotes": (title) => `Nabídka „${title}“`,
  [EXTRAS]: (title) => (title ? `Další materiál „${title}“` : "Další materiál"),
  [CUSTOMERS]: (title) => (title ? `Zákazník „${title}“` : "Zákazníci"),
  [QUOTE_DESIGN]: () => "Vzhled nabídek",
  [PROFILE]: () => "Karta dílny",
};

/** A record with what people call it. */
export const recordText = ({ key, title }: Pick<NamedRecord, "key" | "title">): string =>
  RECORDS[kindOf(key) as keyof typeof RECORDS](title);

/** What a person has to know of a record in which edits have met. */
export const notesOf = (named: NamedRecord, disputes: readonly Dispute[]): { key: RecordKey; text: string }[] =>
  disputes.map((dispute) => ({ key: named.key, text: disputeText(named, dispute) }));

function disputeText({ key, title, currency }: NamedRecord, { why, path, stands, lost }: Dispute): string {
  const isModel = path[0] === "document";
  const [list = "", entry = ""] = isModel ? path.slice(1) : path;
  const record = isList(key) ? recordText({ key, title: list }) : partText(recordText({ key, title }), list, entry);
  if (why === "deleted") return `${record}: na jednom místě smazáno, na druhém upraveno. Zůstává.`;
  if (why === "outdated") {
    return `${record}: díl je spočítaný s jinými parametry, než které teď platí. Otevři Parametry a dej Uložit a přepočítat.`;
  }

  const [name, read] = fieldAt(path);
  const [standing, other] = [stands, lost].map((value) => read?.(value, why === "currency" ? undefined : currency));
  if (why === "sum") {
    return `${record}, ${name}: změna na dvou místech, sečteno ${standing}. Zkontroluj, jestli to sedí.`;
  }
  if (why === "currency") {
    const price = stands ? read?.(stands, currency) : "";
    if (price && other) {
      return `${record}, ${name}: platí ${price}, na druhém místě bylo ${other} v jiné měně. Zkontroluj to.`;
    }
    return other
      ? `${record}, ${name}: ${other} bylo zadáno v jiné měně, než má teď dílna. Zadej to znovu.`
      : `${record}, ${name}: zadáno v jiné měně, než má teď dílna. Zadej to znovu.`;
  }
  if (standing && other && standing !== other) {
    return `${record}, ${name}: platí ${standing}, na druhém místě bylo ${other}.`;
  }
  if (other && (stands ?? "") === "") return `${record}, ${name}: teď je prázdné, na druhém místě bylo ${other}.`;
  if (!isModel) return `${record}, ${name}: změna na dvou místech a zůstala jen jedna. Zkontroluj ji.`;
  return key.startsWith("p:")
    ? `${record}: model se změnil na dvou místech. Ten druhý najdeš v Uložených verzích.`
    : `${record}: model se změnil na dvou místech a zůstal jen jeden. Zkontroluj ho.`;
}

/** The record with the entry of a list that is meant. */
function partText(record: string, list: string, entry: string): string {
  if (list === "bodies") return `${record}, díl „${entry}“`;
  if (list === "parameters") return `${record}, parametr „${entry}“`;
  if (list === "documents") return `${record}, doklad „${entry}“`;
  if (list === "genericPrices" && entry) return `${record}, materiál „${entry}“`;
  return list === "comments" ? `${record}, komentář` : record;
}

/** Empty for what no sentence can hold. Without a currency an amount is a number. */
type Read = (value: unknown, code?: Currency) => string;

const text: Read = (value) => (typeof value === "string" && value && !value.startsWith("data:") ? `„${value}“` : "");
const count: Read = (value) => (typeof value === "number" ? czechNumber(value, 4) : "");
const hundredths: Read = (value, code) => {
  if (typeof value !== "number") return "";
  return code ? money(value, code) : czechNumber(value / 100);
};
/** Rates are in whole units of the currency. */
const rate: Read = (value, code) => (typeof value === "number" ? hundredths(cents(value), code) : "");
const label =
  (labels: Readonly<Record<string, string>>): Read =>
  (value) =>
    text(labelOf(labels, String(value)));
/** An order's price stands together with all that it was reckoned from. */
const total: Read = (order, code) =>
  isRecord(order) && isRecord(order.cost) ? hundredths(order.cost.total, code) : "";

const fieldAt = (path: readonly string[]): readonly [name: string, read?: Read] =>
  FIELDS.get(path.slice(-2).join(".")) ?? FIELDS.get(path.at(-1) ?? "") ?? FIELDS.get(path[0] ?? "") ?? ["údaj"];

/** A spool or a printer stands together with its name. */
const nameIn =
  (field: string): Read =>
  (value) =>
    isRecord(value) ? text(value[field]) : "";

/**
 * By the names that they have in the records, called as the forms call them. What isn't here comes from a later version, or can't
 * be changed on two sides.
 */
const FIELDS: ReadonlyMap<string, readonly [name: string, read?: Read]> = new Map(
  Object.entries({
    label: ["název", text],
    name: ["název", text],
    job: ["název", text],
    shopName: ["název", text],
    "customer.name": ["zákazník", text],
    note: ["poznámka", text],
    text: ["poznámka", text],
    color: ["barva", text],
    hex: ["barva kolečka", text],
    value: ["hodnota", count],

    material: ["materiál", text],
    brand: ["značka", text],
    quality: ["kvalita", label(qualityLabels)],
    finish: ["povrch", label(finishLabels)],
    printTemp: ["teplota", text],
    qty: ["počet kusů", count],
    net: ["hmotnost cívky", count],
    left: ["zbývá na otevřené cívce", count],
    stock: ["ks skladem", count],
    priceCents: ["cena", hundredths],
    nozzle: ["tryska", count],
    bed: ["podložka", count],
    flow: ["průtok", count],
    pa: ["PA / K-faktor", count],
    retract: ["retrakce", count],

    watts: ["příkon", count],
    wearPerHour: ["opotřebení", rate],
    bedX: ["podložka X", count],
    bedY: ["hloubka Y", count],
    bedZ: ["výška Z", count],
    speed: ["rychlost tisku", count],
    accel: ["zrychlení", count],
    timeFactor: ["oprava odhadu času", count],
    serviceIntervalHours: ["údržba", count],

    status: ["výsledek tisku", label(statusLabels)],
    reason: ["příčina selhání", label(Object.fromEntries(reasonLabels))],
    grams: ["spotřeba", count],
    pct: ["spotřeba", count],
    hours: ["čas tisku", count],
    spoolId: ["cívka", nameIn("spoolLabel")],
    printerId: ["tiskárna", nameIn("printerName")],
    quoteId: ["zakázka"],

    statusAt: ["stav", label(quoteStatusLabels)],
    cost: ["cena", total],
    deposit: ["záloha", hundredths],
    paid: ["uhrazená záloha", hundredths],
    taken: ["odečtená záloha", hundredths],
    credit: ["dobropis", hundredths],
    agreed: ["cena", hundredths],
    actualHours: ["skutečný čas tisku", count],
    projectId: ["přiřazený 3D projekt"],

    email: ["e-mail", text],
    phone: ["telefon", text],
    address: ["adresa", text],
    shopAddress: ["adresa", text],
    ico: ["IČO", text],
    shopId: ["IČO", text],
    contact: ["kontakt", text],
    logo: ["logo"],

    currency: ["měna"],
    kwh: ["elektřina", rate],
    labor: ["práce", rate],
    laborHour: ["obsluha", rate],
    shipping: ["doprava", rate],
    minPrice: ["nejnižší cena", rate],
    genericPrices: ["cena", rate],
    markup: ["přirážka", count],
    discount: ["sleva", count],
    vatRate: ["DPH", count],
    emptyQty: ["bliká červeně do", count],
    minQty: ["minimum", count],

    template: ["šablona nabídky"],
    accent: ["barva akcentu", text],
    logoAlign: ["zarovnání loga"],
    iban: ["účet", text],
    validDays: ["platnost nabídky", count],
    footerNote: ["patička nabídky", text],
    zipFolder: ["název složky", text],
    zipThankYou: ["děkovný vzkaz", text],
  } satisfies Record<string, readonly [string, Read?]>),
);
