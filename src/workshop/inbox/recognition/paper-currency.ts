/** In which currency an invoice is: it says so beside each amount, in a heading or once for all, with a sign or in words. */
import { type Currency, roundedAmount, usualCost } from "../../../core/model/money.ts";

export interface PaperCurrency {
  readonly sign: string;
  /** Undefined when nobody here knows what its amounts are worth. */
  readonly code?: Currency;
}

export const PAPER_CURRENCIES: Readonly<Record<Currency, PaperCurrency>> = {
  CZK: { sign: "Kč", code: "CZK" },
  EUR: { sign: "€", code: "EUR" },
};
const { CZK, EUR } = PAPER_CURRENCIES;

const words = (...names: readonly string[]) => new RegExp(`(?<!\\p{L})(?:${names.join("|")})(?!\\p{L})`, "giu");

/** What people write for each, in the languages of the shops. Length is measured in feet, too, and weight in pounds. */
const NAMES: readonly (readonly [PaperCurrency, RegExp])[] = [
  [CZK, /kč|czk|(?<=\d\s?)kc(?!\p{L})/giu],
  [CZK, words("korun(?:[ayu]|ou|ách|ami|ám)?(?: česk\\p{L}+)?", "koron\\p{L}* czes\\p{L}+")],
  [CZK, words("czech (?:crowns?|korunas?)", "tschechische[nr]? kronen?")],
  [EUR, words("eur(?:os?|ó|ów|[aáu]|em|ech|ách|ami|ům)?")],
  [{ sign: "zł" }, words("(?:pln|z[łl](?:ot(?:y|ych|e|ego|é|ých))?)(?: polski\\p{L}*)?")],
  [{ sign: "$" }, words("usd", "(?:us[- ])?(?:dollars?|dolar(?:y|ů|ov|ech|och)?)")],
  [{ sign: "£" }, words("gbp", "british pounds?", "pounds? sterling")],
  [{ sign: "Ft" }, words("huf", "forint\\p{L}*")],
  [{ sign: "CHF" }, words("chf", "schweizer franken")],
];

const CURRENCIES = new Map(NAMES.map(([currency]) => [currency.sign, currency]));

export const SIGNS: readonly string[] = [...CURRENCIES.keys()];
/** A pattern for any of them, as they stand in a text that `withSigns` has given. */
export const SIGN = `(?:${SIGNS.join("|").replace("$", "\\$")})(?!\\p{Ll})`;
const ANY_SIGN = new RegExp(SIGN, "gu");

/** "449,-" has no hundredths. Where nothing names another currency, these are crowns. */
const WHOLE = new RegExp(`(?<=\\d),[-–—](?![\\d\\p{L}])(?!\\s*${SIGN})`, "gu");
const WHOLE_SIGNED = new RegExp(`(?<=\\d),[-–—](?=\\s*${SIGN})`, "gu");

/** The same text with one sign for all names of a currency. */
export function withSigns(text: string): string {
  const signed = NAMES.reduce((all, [{ sign }, names]) => all.replace(names, () => sign), text);
  const isInCrowns = (signed.match(ANY_SIGN) ?? []).every((sign) => sign === CZK.sign);
  return signed.replace(WHOLE_SIGNED, "").replace(WHOLE, isInCrowns ? ` ${CZK.sign}` : ",00");
}

const NUMBER = "\\d[\\d.,]*(?:\\s\\d{3}(?!\\d)[\\d.,]*)*";
const AMOUNTS = new Map(
  Object.values(PAPER_CURRENCIES).map(({ sign }) => [
    sign,
    new RegExp(`${NUMBER}\\s?${sign}|${sign}\\s?${NUMBER}(?!\\s?${SIGN})`, "gu"),
  ]),
);

/** Beside its own amounts an invoice may give them in another currency, too. A photo's stains only pass for rarer signs. */
export const withoutOthers = (line: string, { sign }: PaperCurrency): string =>
  [...AMOUNTS].reduce((rest, [other, amounts]) => (other === sign ? rest : rest.replace(amounts, "|")), line);

/** "Měna: €" counts as if it stood beside the goods. What follows in the same line may be the rate of exchange. */
const DECLARATION = new RegExp(
  `(?<!\\p{L})(?:m[ěe]n[aeuyě]|währung|currency|waluta|valuta)(?!\\p{L}).*?(${SIGN})`,
  "iu",
);

/**
 * All that a text names. The first one stands nearest to the goods: below them may be a rate of exchange, or the tax in the
 * currency of the country. Where two are named alike, the workshop's own comes first.
 */
export function currenciesIn(
  lines: readonly string[],
  isGoods: (line: string) => boolean,
  usual: PaperCurrency,
): PaperCurrency[] {
  const first = lines.findIndex(isGoods);
  const last = lines.findLastIndex(isGoods);
  const isUsual = (sign: string) => Number(sign === usual.sign);
  const named = new Map<string, { away: number; count: number }>();
  for (const [i, line] of lines.entries()) {
    const declared = DECLARATION.exec(line)?.[1];
    for (const sign of line.match(ANY_SIGN) ?? []) {
      const away = sign === declared ? 0 : Math.max(first - i, i - last, 0);
      const known = named.get(sign);
      if (!known || away < known.away) named.set(sign, { away, count: 1 });
      else if (away === known.away) known.count++;
    }
  }
  return [...named]
    .sort(([one, a], [other, b]) => a.away - b.away || b.count - a.count || isUsual(other) - isUsual(one))
    .flatMap(([sign]) => CURRENCIES.get(sign) ?? []);
}

/** 0 when nobody here knows what the amount is worth. */
export function converted(amount: number, { code }: PaperCurrency, to: Currency): number {
  const known = code ? roundedAmount(amount) : 0;
  return roundedAmount(code === to ? known : to === "CZK" ? known / usualCost(1, "EUR") : usualCost(known, "EUR"));
}
