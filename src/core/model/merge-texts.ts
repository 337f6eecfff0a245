/** What met, and of what only one could stay, in the person's words. */
import { isRecord } from "./checks.ts";
import { czechNumber } from "./numbers.ts";
import { CUSTOMERS, EXTRAS, QUOTE_DESIGN } from "./record-joins.ts";
import type { RecordKey } from "./shared-records.ts";
import { knownFinish, knownQuality } from "./stock-rules.ts";
import type { Dispute } from "./three-way-join.ts";
import { finishLabels, qualityLabels, quoteStatusLabels } from "./workshop-labels.ts";

/** A record with what people call it. */
export function recordText(key: RecordKey, title: string): string {
  if (key.startsWith("p:")) return `Projekt „${title}“`;
  if (key.startsWith("l:")) return `Díl v knihovně „${title}“`;
  if (key.startsWith("s:spools:")) return `Cívka „${title}“`;
  if (key.startsWith("s:printers:")) return `Tiskárna „${title}“`;
  if (key.startsWith("s:prints:")) return `Zapsaný tisk „${title}“`;
  if (key.startsWith("s:quotes:")) return `Nabídka „${title}“`;
  if (key === EXTRAS) return title ? `Další materiál „${title}“` : "Další materiál";
  if (key === CUSTOMERS) return title ? `Zákazník „${title}“` : "Zákazníci";
  return key === QUOTE_DESIGN ? "Vzhled nabídek" : "Karta dílny";
}

export function disputeText(key: RecordKey, title: string, { why, path, stands, lost }: Dispute): string {
  const isList = key === EXTRAS || key === CUSTOMERS;
  const whole = recordText(key, isList ? (path[0] ?? "") : title);
  const [member, list, part] = path;
  const record = member === "document" && list === "bodies" ? `${whole}, díl „${part}“` : whole;
  const field = path.at(-1) ?? "";
  if (why === "deleted") return `${record}: na jednom místě smazáno, na druhém upraveno. Zůstává.`;
  if (member === "document" && list) {
    return `${record}: změna na dvou místech, platí ta novější. Druhý model najdeš v Uložených verzích.`;
  }
  if (field === "document") {
    return key.startsWith("p:")
      ? `${record}: platí novější model, ten druhý najdeš v Uložených verzích.`
      : `${record}: model se změnil na dvou místech, platí ten novější.`;
  }
  const name = FIELDS[field] ?? "údaj";
  const [standing, other] = [stands, lost].map((value) => valueText(field, value));
  if (why === "sum")
    return `${record}, ${name}: změna na dvou místech, sečteno ${standing}. Zkontroluj, jestli to sedí.`;
  if (why === "currency")
    return `${record}, ${name}: ${other} bylo zadáno v jiné měně, než má teď dílna. Zadej to znovu.`;
  if (other && !standing) return `${record}, ${name}: teď je prázdné, na druhém místě bylo ${other}.`;
  return standing && other
    ? `${record}, ${name}: platí ${standing}, na druhém místě bylo ${other}.`
    : `${record}, ${name}: změna na dvou místech, platí ta novější.`;
}

/** Empty for what no sentence can hold. */
function valueText(field: string, value: unknown): string {
  if (typeof value === "number") return czechNumber(field === "priceCents" ? value / 100 : value);
  if (isRecord(value) && typeof value.status === "string") {
    return quoteStatusLabels[value.status as keyof typeof quoteStatusLabels] ?? "";
  }
  if (typeof value !== "string" || !value || value.startsWith("data:")) return "";
  const label =
    field === "quality" ? qualityLabels[knownQuality(value)] : field === "finish" && finishLabels[knownFinish(value)];
  return `„${label || value}“`;
}

/** By the names that they have in the records. */
const FIELDS: Readonly<Record<string, string>> = {
  qty: "počet cívek",
  stock: "kusů skladem",
  left: "gramů na cívce",
  priceCents: "cena",
  label: "název",
  name: "název",
  shopName: "název",
  material: "materiál",
  brand: "značka",
  color: "barva",
  hex: "barva",
  accent: "barva",
  printTemp: "teplota",
  quality: "kvalita",
  finish: "povrch",
  nozzle: "tryska",
  bed: "podložka",
  flow: "průtok",
  pa: "PA / K-factor",
  retract: "retrakce",
  note: "poznámka",
  footerNote: "poznámka",
  zipThankYou: "poděkování",
  statusAt: "stav",
  cost: "cena",
  email: "e-mail",
  phone: "telefon",
  address: "adresa",
  ico: "IČO",
  contact: "kontakt",
  iban: "účet",
  logo: "logo",
  currency: "měna",
  kwh: "elektřina",
  labor: "práce",
  laborHour: "hodina práce",
  shipping: "doprava",
  minPrice: "nejnižší cena",
  markup: "přirážka",
  discount: "sleva",
  vatRate: "DPH",
  validDays: "platnost nabídky",
  watts: "příkon",
  wearPerHour: "opotřebení",
  speed: "rychlost",
  lastServiceAt: "údržba",
};
