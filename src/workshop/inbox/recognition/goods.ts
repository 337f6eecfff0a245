/** Tells the spools on an invoice from what is sold beside them. */
import { fold } from "../../../core/model/text-search.ts";
import { detectBrand, detectMaterial, detectWeight, hasWeight } from "./filament-terms.ts";
import { isAddressLine, isServiceLine, isTotalLine } from "./invoice-lines.ts";

/** Folded beginnings of words, so that they are found in every case and number, in the languages of the shops. */
const OTHER_GOODS = [
  "lepid lepic glue adhesive haftspray kleber trysk trysek trysiek duse nozzle hotend heizblock extruder",
  "drzak drziak holder halter stojan rack vzorn vzork vzorek sampl muster nahradn spare replacement ersatz",
  "podloz susic susak susen dryer trocken trockn vlhkom hygrom kniha priruck book tiskarn tlaciar printer drucker",
  "sroub schraube cistic cisten cleaner cleaning reinig sacek sacky sacku vreck bags beutel",
  "resin pryskyric zivic harz silikagel silica folie drybox polybox boxy granul pelet pellet stift zakazkov vytisk",
].flatMap((words) => words.split(" "));
/** Too short to begin other words. */
const SHORT = new Set("bag box like pen pero".split(" "));
/** What German puts behind the filament. */
const COMPOUND = /(?:halter|beutel|trockner|trockenbox|duse|dusen|box)$/;

/** What follows says what the goods are for, or what comes with them. */
const PURPOSE = /(?:^| )(?:pro|na|do|s|se|so|v|ve|k|ke|for|with|in|fur|fuer|mit|zum)(?: |$)/;
/** "3D printer filament" is filament. */
const PRINTERS_FILAMENT = /\b(?:printer|drucker|printing) (?=filament)/g;
const FILAMENT = /filament|\bstrun|\bspool|\bcivk|\brefill/;

const FILAMENT_WORD = /\b(filament|strun[ay]|1[.,]75\s*mm|c[ií]v(k\w*|ek))\b/i;

export function isSpool(row: string): boolean {
  const brand = detectBrand(row);
  const isFilament = detectMaterial(row, brand) !== "" || (brand !== "" && FILAMENT_WORD.test(row));
  return isFilament && isWound(row);
}

/** Nothing names its material, which a photo may have blurred, but it weighs what a spool weighs. */
export const couldBeSpool = (row: string): boolean =>
  !isSpool(row) && hasWeight(row) && detectWeight(row) >= LIGHTEST_SPOOL && isWound(row);
const LIGHTEST_SPOOL = 200;

function isWound(row: string): boolean {
  if (isTotalLine(row) || isServiceLine(row) || isAddressLine(row)) return false;
  const [goods = ""] = fold(row).replace(PRINTERS_FILAMENT, "").split(PURPOSE);
  const isOther = goods
    .split(" ")
    .some((word) => SHORT.has(word) || COMPOUND.test(word) || OTHER_GOODS.some((part) => word.startsWith(part)));
  return !isOther && (hasWeight(row) || FILAMENT.test(goods) || detectMaterial(goods, detectBrand(goods)) !== "");
}
