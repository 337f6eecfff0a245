/** What the lines of an invoice are, before anybody reads their amounts. */
import { fold } from "../../../core/model/text-search.ts";
import { anyWord } from "./any-word.ts";
import { withoutTabs, withWholeRows } from "./cell-lines.ts";
import { detectMaterial, hasWeight } from "./filament-terms.ts";
import { SIGN, withSigns } from "./paper-currency.ts";

const SHORTEST_LINE = 3;

/** Bytes of pictures and colour profiles that were taken for text. */
const BINARY = /sRGBXYZ|[rgb]XYZ|wtpt|acsp|mluc|ICC_PROFILE|Exif\0|JFIF/i;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what tells such lines.
const UNREADABLE = /[\0-\x1f\x7f-\x9f\ufffd]/g;
const MOST_UNREADABLE = 0.12;

export const isGarbageLine = (line: string): boolean =>
  line.length < SHORTEST_LINE ||
  BINARY.test(line) ||
  (line.match(UNREADABLE)?.length ?? 0) > line.length * MOST_UNREADABLE;

/** The number of the goods above it, which may name a material once more. */
const CODE_LINE = /^(?:(?:sku|ean|kód|kod|part no\.?|item no\.?)(?: (?:zboží|zbozi|produktu))?\s*:?\s*\S+|\d{8,14})$/i;
/** "Art.-Nr. FIB-ASA-RED": whatever it is called, such a word is a number of goods. */
const CODE = /^(?:\D{0,20}[.:]\s?)?[A-Z\d]+(?:[-_/][A-Z\d]+){2,}$/;
/** One word for all names of a piece. "1 pc" may be polycarbonate. */
const PIECES = /(?<=\d\s?)(?:pcs|pieces|stk|stück|szt|sztuk[ai]?|kus[yů]?)(?!\p{L})\.?/giu;
/** Some programs write pieces with the decimals of weights. */
const WHOLE_PIECES = /(?<![\d.,])(\d{1,3})[.,]000(?=\s*ks\b)/gi;

/** "2x PLA 898 Kč, 1x PETG 499 Kč" are two rows, as people type them. */
const ROW_END = new RegExp(`\\r\\n?|\\n|(?<=${SIGN})[,;]\\s(?=\\d{1,3}\\s?(?:[x×]|ks)\\s)`, "u");

export const linesOf = (text: string): string[] =>
  withWholeMeasures(
    withWholeRows(
      withSigns(text || "")
        .replace(PIECES, "ks")
        .split(ROW_END)
        .map((line) => withoutTabs(line).replace(/\s+/g, " ").replace(WHOLE_PIECES, "$1").trim())
        .filter((line) => /[\p{L}\d]/u.test(line)),
      isTotalLine,
    ),
  ).filter((line) => !isGarbageLine(line) && !CODE_LINE.test(line) && !CODE.test(line));

const UNIT_FIRST = /^(mm|kg|g)(?!\p{L}) ?/u;
const NUMBER_LAST = /\p{L}{3}.* \d+(?:[.,]\d+)?$/u;

/** A narrow column breaks "1,75 mm" in two, and amounts may lie between. What is left would pass for an amount. */
function withWholeMeasures(lines: readonly string[]): string[] {
  const whole = [...lines];
  for (const [i, line] of lines.entries()) {
    const unit = UNIT_FIRST.exec(line)?.[1];
    const torn = [i - 1, i - 2].find((before) => NUMBER_LAST.test(whole[before] ?? ""));
    if (!unit || torn === undefined) continue;
    whole[torn] += ` ${unit}`;
    whole[i] = line.replace(UNIT_FIRST, "");
  }
  return whole;
}

const TOTAL = anyWord(
  ...["celkem", "k úhradě", "součet", "mezisoučet", "mezišoučet", "rekapitulace", "základ*", "spolu", "na úhradu"],
  ...["subtotal", "sub total", "grand total", "grandtotal", "total*", "amount due", "net amount", "tax summary"],
  ...["gesamt*", "zwischensumme", "summe", "rechnungsbetrag", "nettobetrag", "bruttobetrag", "endbetrag"],
  ...["zu zahlen", "celkom", "razem", "suma", "ogółem", "do zapłaty"],
);
const TAX = /^(?:(?:z toho|davon|incl\.?|zzgl\.?|\d{1,2} ?%) )*(?:dph|vat|mwst|ust|daň|dan|tax)(?![\p{L}\d])/iu;
const SERVICE = anyWord(
  ...["doprava", "poštovné", "dobírka", "balné", "shipping", "delivery", "versand*", "porto", "wysyłka"],
  ...["zásilkovna", "balíkovna", "česká pošta", "ppl", "dpd", "gls", "wedo", "sleva", "zľava", "rabatt"],
);
const ADDRESS = anyWord(
  ...["variabilní", "iban", "swift", "splatnost", "datum vystav*", "daňový doklad", "odběratel", "dodavatel"],
  ...["ičo", "ico:", "dič", "dic:", "č. účtu", "č.účtu", "č účtu", "bankovní", "platba kartou", "převodem"],
);
const CREDIT = anyWord(
  ...["dobropis", "opravný daňový doklad", "credit note", "credit memo", "gutschrift", "storno", "stornorechnung"],
);
/** A number follows, or nothing. Other invoices speak of such things in sentences. */
const CREDIT_NOTE = new RegExp(`^(?:\\p{L}+[^\\p{L}]+){0,3}(?:${CREDIT.source})\\D{0,12}(?:\\d|$)`, "iu");

/** A date, or the number behind such a word, which is no amount. Those of the shop and of its goods stand on every invoice. */
const MARK =
  /\d{1,2}[./]\d{1,2}[./](?:\d{4}|\d\d(?!\d))|\d{4}-\d\d-\d\d|(?<=(?:fakt[uú]r|doklad|variabiln|objedn(?!ac)|invoice|order|rechnung)(?:(?!(?<!\p{L})(?:D?I[CČ]|VAT (?:ID|n|reg)|[uú][cč](?:tu|et)))\D){0,20})\d[\d/-]{3,}(?!\d|[.,]\d)/giu;

/** Its number and its dates tell an invoice from the next one over the same goods. */
export const marksIn = (text: string): string =>
  [...new Set(text.replace(/\s+/g, " ").replaceAll(". ", ".").match(MARK))].join(" ");

/** How many of their marks two invoices share, from 0 to 1. One without any may be each of them, or none. */
export function likenessOf(marks = "", others = ""): number {
  const [few = [], many = []] = [marks, others].map((each) => each.split(" ")).sort((a, b) => a.length - b.length);
  return marks && others ? few.filter((mark) => many.includes(mark)).length / few.length : 0.5;
}

/** What stands above the columns of a table, folded. */
const HEADS = new Set(
  [
    "polozka polozky nazev zbozi popis oznaceni kod mnozstvi pocet kus jednotka cena jednotkova puvodni sleva slevou",
    "sleve bez dph celkem zaruka sazba nazov tovar mnozstvo zlava spolu pos artikel bezeichnung beschreibung menge",
    "preis einzelpreis gesamtpreis summe mwst ust nazwa towaru ilosc netto wartosc brutto vat item items product",
    "description goods sku qty quantity unit price amount total discount",
  ].flatMap((words) => words.split(" ")),
);
export function isHeading(line: string): boolean {
  const words = fold(line)
    .split(" ")
    .filter((word) => word.length > 2);
  return words.length > 0 && !/\d/.test(line) && words.every((word) => HEADS.has(word));
}

/** "PLA Total Black 1 kg, doprava zdarma" is a spool: behind its name such words say nothing of the line. */
function isOf(kind: RegExp, line: string): boolean {
  const at = line.search(kind);
  return at === 0 || (at > 0 && !(hasWeight(line) && detectMaterial(line, "")));
}

/** The sum of rows, or the tax in them. */
export const isTotalLine = (line: string): boolean => isOf(TOTAL, line) || TAX.test(line);
/** Shipping and discounts, which cost or save something and are no goods. */
export const isServiceLine = (line: string): boolean => isOf(SERVICE, line);
/** Who sells, who buys, and how it is paid. */
export const isAddressLine = (line: string): boolean => isOf(ADDRESS, line);
/** Goods went back to the shop. */
export const isCreditNote = (title: string): boolean => CREDIT_NOTE.test(title);

const WITH_CENTS = /\d[.,]\d\d(?![\d.,]*\d|\s?(?:mm|k?g)(?!\p{L}))/gu;
const WHOLE = new RegExp(`(?<![\\d.,])\\d{3,}\\s*${SIGN}`, "gu");

/** Most amounts have two decimals, but for some that a photo may have blurred. */
export const writesCents = (text: string): boolean =>
  (text.match(WITH_CENTS)?.length ?? 0) > (text.match(WHOLE)?.length ?? 0);
