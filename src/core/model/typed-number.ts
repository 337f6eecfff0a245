/** Between numbers that were copied side by side, and not between the thousands of one. */
const GAP = /(?<=\d)\s+(?=\d)(?!\d{3}(?!\d))/g;

/**
 * A number as somebody types or pastes it, in digits with a decimal point: "1 234,5" and "1,234.5" are both 1234.5. Of two
 * signs the last one is the decimal one, and a sign that comes twice only groups digits. Other texts stay.
 */
export function plainNumber(text: string): string {
  const digits = text.replace(GAP, ";").replace(/\s/g, "").replace(/[−–—]/, "-");
  const decimal = Math.max(digits.lastIndexOf(","), digits.lastIndexOf("."));
  if (decimal < 0) return digits;
  const sign = digits[decimal] as string;
  const isGrouping = digits.indexOf(sign) < decimal;
  const whole = digits.slice(0, decimal).replace(/[.,]/g, "");
  return `${whole}${isGrouping ? "" : "."}${digits.slice(decimal + 1)}`;
}

/**
 * Digits in threes, with what may stand before and behind a number: there a minus makes none of it, but in "1.250,-". The same
 * sign once more may be a slip until a digit follows.
 */
const GROUPED = /^\D*([1-9]\d{0,2}([.,])\d{3}((?:\2\d{3})*))(?:(?!\2\D*$)[.,](\d*))?(?!e$|(?<=\d)\s*[−–—-])\D*$/i;

/**
 * What is typed sign by sign, as soon as its signs tell that they group thousands: "1.250,50" from the comma on, and "1,250" in
 * English, where a fourth digit makes a fraction of it after all.
 */
export function groupedNumber(typed: string, isEnglish: boolean): string | undefined {
  if (isEnglish && /^[−–—-]?\d{1,3},\d{4}$/.test(typed)) return plainNumber(typed);
  const [, whole = "", sign, more, fraction] = GROUPED.exec(typed) ?? [];
  if (!more && fraction === undefined && !(isEnglish && sign === ",")) return undefined;
  const minus = /^\D*[−–—-]/.test(typed) ? "-" : "";
  return minus + whole.replace(/[.,]/g, "") + (fraction === undefined ? "" : `.${fraction}`);
}

/** Units may follow a number, and a few signs go before it. Between digits a sign makes two numbers. */
const SEVERAL = /\d[^\d.eE+-]+\.?\d|^[*/×÷]/;

/** Whether a browser that drops every foreign sign would make another number of this: "80/2" would be 802. */
export const isSeveralNumbers = (plain: string): boolean => SEVERAL.test(plain);

const UNIT = /(?<=\d\.?)[^\d.,:;+*/×÷-][^\d.,:;+*×÷-]*\.?$|(?<=\d\.)-[^\d.,:;+*/×÷-]*$/;

/** What stands behind the number, such as "cm", "Kč/h" or the line of "499,-"; an exponent is part of the number. */
export function unitAfter(plain: string): string {
  const [unit = ""] = UNIT.exec(plain) ?? [];
  return /^e$/i.test(unit) ? "" : unit;
}

/** A label in English says "CZK" where a person may write "Kč". */
const SAME_MONEY = [
  ["kč", "czk"],
  ["czk", "kč"],
  ["€", "eur"],
] as const;

/** Whether a field takes this unit: it stands in the `words` at it, or `soFar` its first letters do. */
export function isUnitIn(words: string, unit: string, soFar = false): boolean {
  const typed = unit.toLowerCase().replace(/^-(?=.)|\.$/g, "");
  const label = words.toLowerCase();
  const own = [label, ...SAME_MONEY.map(([name, other]) => label.replaceAll(name, other))].join(" ").split(/[\s(),]+/);
  // "499,-" is a whole price, and "6 Kč" is meant where it says "Kč/h".
  if (typed === "-") return true;
  return own.some((word) => (soFar ? word.startsWith(typed) : [word, word.split("/")[0]].includes(typed)));
}
