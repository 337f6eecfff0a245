/** What a line of an invoice or of a spool's label says about the filament: brand, material, colour, surface and weight. */
import { brands, colorHex, colors, DEFAULT_SWATCH, isHexColor, names } from "../../../core/model/filament-catalog.ts";
import { MATERIALS } from "../../../core/model/materials.ts";
import { fold } from "../../../core/model/text-search.ts";
import type { SpoolFinish } from "../../../core/model/workshop-records.ts";

/**
 * In the order in which they are tried: the first material that a line names counts, wherever it stands. `\b` asks for the
 * end of a word beside ASCII letters only, so the accented letters of Czech part words here and in all patterns below.
 */
const MATERIAL_TERMS: readonly [material: string, term: RegExp][] = [
  ["PETG", /\be?pet-?g(hf|cf|gf|matte|plus)?\b/i],
  ["PCTG", /\bpctg\b/i],
  ["PLA", /\b(?:r|ht|e|eco)?pla(plus|matte|silk|cf|hf|basic|meta|aero|wood|galaxy|tough|pro|rapid|speed|hs)?\b/i],
  ["ASA", /\be?asa(cf|aero)?\b/i],
  ["ABS", /\be?abs(plus|cf|gf|pro)?\b/i],
  ["TPU", /\b(e?tpu(\s*\d\da)?|flexfill|flex\s*\d\da)\b/i],
  ["PA", /\b(e?pa(6|11|12)?(cf|gf)?|nylon)\b/i],
  ["PVA", /\bpva\b/i],
  ["HIPS", /\bhips\b/i],
  ["PC", /\b(pc[- ]?(cf|abs|blend|max|fr)|polycarbonat[eu]?|polykarbonatu?)\b/i],
];

/** Also an abbreviation for pieces, so it is a material only beside a brand or one of the words below. */
const BARE_PC = /\bpc\b/i;
const FILAMENT_CONTEXT = new RegExp(
  `\\b(${[
    "filament|strun[ay]|c[ií]vk[ay]|spool|refill|(1[.,]75|2[.,]85)\\s*mm",
    "prusament|bambu|esun|sunlu|polymaker|fiberlogy|spectrum|devil\\s*design|fillamentum|azurefilm|rosa3d|aurapol",
    "gembird|creality|anycubic|elegoo|prof\\.?\\s*lab|plasty\\s*mladec|filament\\s*pm|printwithsmile|jayo|overture",
    "eryone|kingroon|3djake|nebula|smartfil",
  ].join("|")})\\b`,
  "i",
);

/** Brands as shops write them, with the names of their products. They come before those of the catalogue. */
const SHOP_BRANDS: readonly [brand: string, ...aliases: string[]][] = [
  ["Prof. Lab", "prof lab", "professional lab", "proflab"],
  ["Prusament", "prusament", "prusa"],
  ["Bambu Lab", "bambulab", "bambu"],
  ["Filament PM", "filament pm", "mladec"],
  ["eSUN", "esun", "e sun"],
  ["SUNLU", "sunlu"],
  ["Jayo", "jayo"],
  ["Creality", "creality", "hyper pla", "cr pla", "cr petg"],
  ["Anycubic", "anycubic", "pantone"],
  ["Elegoo", "elegoo"],
  ["Polymaker", "polymaker", "polyterra", "polylite", "polymax", "polysonic", "panchroma"],
  ["Fiberlogy", "fiberlogy", "easy pla", "easy pet g", "easy petg", "impact pla"],
  ["Spectrum", "spectrum"],
  ["Devil Design", "devil design", "devildesign"],
  ["Fillamentum", "fillamentum", "pla extrafill", "flexfill"],
  ["AzureFilm", "azurefilm", "azure film"],
  ["Rosa3D", "rosa3d", "rosa 3d"],
  ["3DJake", "3djake", "ecopla"],
  ["Gembird", "gembird"],
  ["Aurapol", "aurapol"],
  ["PrintWithSmile", "printwithsmile", "print with smile"],
  ["C-Tech", "c tech", "ctech"],
  ["Nebula", "nebula"],
  ["Overture", "overture"],
  ["Eryone", "eryone"],
  ["Kingroon", "kingroon"],
  ["Smartfil", "smartfil", "smart materials"],
  ["Flashforge", "flashforge"],
  ["Raise3D", "raise3d"],
  ["Noctuo", "noctuo"],
  ["Print-Me", "print me", "printme"],
];
const BRANDS: readonly (readonly [brand: string, ...aliases: string[]])[] = [
  ...SHOP_BRANDS,
  ...brands.map((brand): [string, ...string[]] => [brand, ...names(brand).map(fold)]),
];

/**
 * Folded words for a colour; a hyphen joins two. A star stands for the endings of Czech and Slovak adjectives. The first colour
 * counts. "Jet black" and its like end in a word that is here.
 */
const COLOR_WORDS: readonly [color: string, words: string][] = [
  ["Černá", "cern* ciern* black charcoal onyx obsidian schwarz"],
  ["Bílá", "bil* biel* white ivory snow weiss snehov*"],
  ["Červená", "cerven* red crimson carmine ruby scarlet burgundy bordo rot"],
  ["Oranžová", "oranzov* orange mandarin apricot"],
  ["Modrá", "modr* blue navy cobalt royal azure cyan blau kobalt"],
  ["Zelená", "zelen* green emerald olive forest grun olivov*"],
  ["Šedá", "sed* siv* grey gray anthracite antracit antracitov* graphite grafit grafitov* slate ash grau"],
  ["Žlutá", "zlut* zlt* yellow lemon sunflower citron gelb"],
  ["Fialová", "fialov* purple violet violett lavender lilac plum lila"],
  ["Růžová", "ruzov* pink magenta rose rosa sakura fuchsie"],
  ["Stříbrná", "stribrn* strieborn* silver metallic galaxysilver silber"],
  ["Zlatá", "zlat* gold golden"],
  ["Hnědá", "hned* brown chocolate cokoladov* wood drevo kava coffee braun"],
  ["Béžová", "bezov* beige sand piskov* cream kremov* tan"],
  ["Mentolová", "mentolov* mentol tyrkys tyrkysov* mint turquoise turkis teal aqua petrolejov*"],
  ["Průhledná", "pruhledn* priehladn* cir* transparentni transparentn* transparent clear crystal translucent"],
  ["Bronzová", "bronzov* bronze"],
  ["Měděná", "meden* copper kupfer"],
  ["Limetková", "limetkov* lime"],
  ["Přírodní", "prirodni prirodn* natural natur"],
  ["Vícebarevná", "vicebarevn* viacfarebn* multicolor rainbow duhov* duha dual-color tri-color chameleon magic"],
];
const ENDINGS = ["a", "y", "e", "ou", "u"];
const COLORS = COLOR_WORDS.map(([color, words]): [color: string, words: string] => [
  color,
  words
    .split(" ")
    .flatMap((word) => (word.endsWith("*") ? ENDINGS.map((ending) => word.slice(0, -1) + ending) : [word]))
    .join(" "),
]);
/** A spool from an invoice has one colour, also where the catalogue shows a pattern. */
const PLAIN_HEX = new Map([
  ["Průhledná", "#94a3b8"],
  ["Vícebarevná", "#ec4899"],
]);

const MAT = "mat matny matna matne matte polyterra";
const SILK = "silk hedvab hedvabi hedvabny hedvabna satin metalic metallic";

/** Materials that shops sell, but the form for a spool doesn't offer. */
const RARE_TEMPS = new Map([
  ["PCTG", "245–265 °C"],
  ["PVA", "190–210 °C"],
  ["HIPS", "230–250 °C"],
]);

/** What the label of such a spool usually says; empty when nobody knows. */
export const usualTemp = (material: string): string =>
  MATERIALS.get(material)?.labelTemp ?? RARE_TEMPS.get(material) ?? "";

/** Whether the folded text has the folded term as whole words. */
const hasWords = (folded: string, term: string): boolean => term !== "" && ` ${folded} `.includes(` ${term} `);
/** The same for any term of a list such as those above. */
const hasAny = (folded: string, words: string): boolean =>
  words.split(" ").some((word) => hasWords(folded, word.replace("-", " ")));

/** The brand as it is to be called; empty when the line names none. */
export function detectBrand(line: string): string {
  const folded = fold(line);
  return BRANDS.find(([, ...aliases]) => aliases.some((alias) => hasWords(folded, alias)))?.[0] ?? "";
}

/** "ecoPLA", "hyperPETG": a brand's own name for what is written in capitals. */
const PREFIX = /(?<![\p{L}\d])\p{Ll}{2,10}(?=(?:PETG|PCTG|PLA|ASA|ABS|TPU|PVA|HIPS)(?!\p{Lu}))/gu;

export function detectMaterial(line: string, brand: string): string {
  const words = line.replace(PREFIX, "$& ");
  const named = MATERIAL_TERMS.find(([, term]) => term.test(words));
  if (named) return named[0];
  return BARE_PC.test(line) && (brand || FILAMENT_CONTEXT.test(line)) ? "PC" : "";
}

export function detectColor(line: string): { color: string; hex: string } {
  const folded = fold(line);
  const [named] = COLORS.find(([, words]) => hasAny(folded, words)) ?? [];
  if (!named) return { color: colors.find((color) => hasWords(folded, fold(color))) ?? "", hex: DEFAULT_SWATCH };
  const hex = PLAIN_HEX.get(named) ?? colorHex.get(fold(named));
  return { color: named, hex: isHexColor(hex) ? hex : DEFAULT_SWATCH };
}

export function detectFinish(line: string): SpoolFinish {
  const folded = fold(line);
  if (hasAny(folded, MAT)) return "mat";
  return hasAny(folded, SILK) ? "silk" : "lesk";
}

export const hasWeight = (line: string): boolean => /\d\s*k?g(?![\p{L}\d])/iu.test(line);

/** "4× 1 kg" and "4x250g" say what one of several weighs; what stands before may be all of them together. */
const WEIGHT_OF_ONE = /[x×*]\s*(\d+(?:[.,]\d+)?\s*k?g)(?![\p{L}\d])/iu;
const LIGHTEST = 100;
const HEAVIEST = 10_000;

/** Grams of filament on one spool. */
export function detectWeight(line: string): number {
  const text = WEIGHT_OF_ONE.exec(line)?.[1] ?? line;
  const [, kilograms = ""] = /(?:^|[\s,(/–-])(\d+(?:[.,]\d+)?)\s*kg\b/i.exec(text) ?? [];
  const grams = Math.round(Number(kilograms.replace(",", ".")) * 1000);
  if (grams >= LIGHTEST && grams <= HEAVIEST) return grams;
  const usual = /(?<![\d.,])(5000|3000|2500|2000|1000|900|850|800|750|600|500|300|250|200)\s*g\b/i.exec(text);
  // Some brands wind 700 g or 2.300 g.
  const other = /(?<![\d.,])(\d{1,2}[.,]\d{3}|\d{3,4})\s*g\b/i.exec(text);
  const [, written = "1000"] = usual ?? other ?? [];
  return Number(written.replace(/[.,]/, ""));
}
