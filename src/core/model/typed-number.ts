/** Between numbers that were copied side by side, and not between the thousands of one. */
const GAP = /(?<=\d)\s+(?=\d)(?!\d{3}(?!\d))/g;

/**
 * A number as somebody types or pastes it, in digits with a decimal point: "1 234,5" and "1,234.5" are both 1234.5. Of two
 * signs the last one is the decimal one, and a sign that comes twice only groups digits. Other texts stay.
 */
export function plainNumber(text: string): string {
  const digits = text.replace(GAP, ";").replace(/\s/g, "").replace("−", "-");
  const decimal = Math.max(digits.lastIndexOf(","), digits.lastIndexOf("."));
  if (decimal < 0) return digits;
  const sign = digits[decimal] as string;
  const isGrouping = digits.indexOf(sign) < decimal;
  const whole = digits.slice(0, decimal).replace(/[.,]/g, "");
  return `${whole}${isGrouping ? "" : "."}${digits.slice(decimal + 1)}`;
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

/** Words for the same unit, on labels and behind numbers; those of more than two letters have many endings. */
const UNITS = [
  ["mm", "milim"],
  ["cm", "centim"],
  ["in", "inch", "palc", "palec", '"'],
  ["°", "stup", "deg"],
  ["°c", "c", "°", "stup", "deg"],
  ["%", "proc", "perc"],
  ["ks", "kus", "počet", "x", "pc", "pcs", "piece", "count", "number"],
  ["g", "gram"],
  ["w", "watt"],
  ["h", "hod.", "hodin", "hour"],
  ["dny", "dní", "dnů", "den", "day"],
  ["kč", "kc", "czk", "korun", "crown", "-"],
  ["€", "eur", "-"],
];

const isForm = (word: string, name: string): boolean => (name.length > 2 ? word.startsWith(name) : word === name);

/** The words on a label that may be its field's unit: "Filament na kus (g)" is about grams, and an axis is none. */
const wordsOf = (label: string): string[] =>
  (/\((.*?)\)/.exec(label)?.[1] ?? label)
    .toLowerCase()
    .split(/[\s,/]+/)
    .filter((word) => word && !/^[xyz]$/.test(word));

const unitOf = (word: string) => UNITS.find((names) => names.some((name) => isForm(word, name)));

/** What labels say of their field's unit. What names none is a length. */
function unitsOn(labels: readonly string[]): string[] {
  const words = labels.map(wordsOf);
  const known = words.flatMap((each) => each.map(unitOf).find(Boolean) ?? []);
  return [...(known.length ? known : (UNITS[0] as string[])), ...words.flat()];
}

/** Whether labels name this unit, of which no more than the first letters may be there `soFar`. */
export function isUnitOn(labels: readonly string[], unit: string, soFar = false): boolean {
  const [typed = ""] = unit
    .toLowerCase()
    .replace(/^-(?=.)|\.$/g, "")
    .split("/");
  return unitsOn(labels).some((name) => isForm(typed, name) || ((soFar || typed.length > 2) && name.startsWith(typed)));
}
