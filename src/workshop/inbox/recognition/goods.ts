/** Tells the spools on an invoice from what is sold beside them. */
import { fold } from "../../../core/model/text-search.ts";
import { detectBrand, detectMaterial, hasWeight } from "./filament-terms.ts";
import { isAddressLine, isServiceLine, isTotalLine } from "./invoice-lines.ts";

/** Never a spool, whatever it weighs. */
const NO_SPOOLS = [
  "resin pryskyric zivic harz silikagel silica granul pelet pellet zakazkov vytisk vzorn vzork vzorek sampl muster",
].flatMap((words) => words.split(" "));
/** Folded beginnings of words, so that they are found in every case and number, in the languages of the shops. */
const OTHER_GOODS = [
  ...NO_SPOOLS,
  "lepid lepic glue adhesive haftspray kleber trysk trysek trysiek duse nozzle hotend heizblock extruder",
  "drzak drziak holder halter stojan rack nahradn spare replacement ersatz",
  "podloz susic susak susen dryer trocken trockn vlhkom hygrom kniha priruck book tiskarn tlaciar printer drucker",
  "sroub schraube cistic cisten cleaner cleaning reinig sacek sacky sacku vreck bags beutel",
  "folie drybox polybox boxy stift",
].flatMap((words) => words.split(" "));
/** Too short to begin other words. */
const SHORT = new Set("bag box like pen pero".split(" "));
/** What German puts behind the filament. */
const COMPOUND = /(?:halter|beutel|trockner|trockenbox|duse|dusen|box)$/;

/** What follows says what the goods are for, or what comes with them. */
const PURPOSE = /(?:^| )(?:pro|na|do|s|se|so|v|ve|k|ke|for|with|in|fur|fuer|mit|zum)(?: |$)/;
/** "3D printer filament" is filament. */
const PRINTERS_FILAMENT = /\b(?:printer|drucker|printing) (?=filament)/g;
const WEIGHT = / ?\d+ ?k?g(?: |$)/;
const FILAMENT = /filament|\bstrun|\bspool|\bcivk|\brefill/;

const FILAMENT_WORD = /\b(filament|strun[ay]|1[.,]75\s*mm|c[ií]v(k\w*|ek))\b/i;

export function isSpool(row: string): boolean {
  const brand = detectBrand(row);
  const isFilament = detectMaterial(row, brand) !== "" || (brand !== "" && FILAMENT_WORD.test(row));
  return isFilament && isWound(row);
}

/**
 * It weighs what a spool weighs, but nothing names its material, which a photo may have blurred, or it is called like
 * something else.
 */
export const couldBeSpool = (row: string): boolean =>
  !isSpool(row) && SPOOL_WEIGHT.test(row) && !isNoGoods(row) && !namesAny(goodsIn(row), NO_SPOOLS);
const SPOOL_WEIGHT = /\d\s?kg(?!\p{L})|\d{3}\s?g(?!\p{L})/iu;

function isWound(row: string): boolean {
  const goods = goodsIn(row);
  const isOther =
    namesAny(goods, OTHER_GOODS) || goods.split(" ").some((word) => SHORT.has(word) || COMPOUND.test(word));
  if (isOther || isNoGoods(row)) return false;
  return hasWeight(row) || FILAMENT.test(goods) || detectMaterial(goods, detectBrand(goods)) !== "";
}

const isNoGoods = (row: string): boolean => isTotalLine(row) || isServiceLine(row) || isAddressLine(row);

/** The folded name without what it is for. "PLA 1 kg" is filament, whatever follows: a bag, a box, a printer. */
function goodsIn(row: string): string {
  const [goods = ""] = fold(row).replace(PRINTERS_FILAMENT, "").split(PURPOSE);
  const [name = ""] = goods.split(WEIGHT);
  return detectMaterial(name, "") ? name : goods;
}

const namesAny = (goods: string, beginnings: readonly string[]): boolean =>
  goods.split(" ").some((word) => beginnings.some((beginning) => word.startsWith(beginning)));
