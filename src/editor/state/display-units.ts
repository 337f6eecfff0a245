import { czechNumber, rounded } from "../../core/model/numbers.ts";
import type { Preferences } from "../../core/model/preferences.ts";
import type { Vec3 } from "../../core/model/types.ts";

export type Unit = Preferences["unit"];

/** Millimetres in the unit that lengths are shown in. */
export const unitFactor = (unit: Unit): number => ({ mm: 1, cm: 10, in: 25.4 })[unit] ?? 1;

/** A number as it stands in a field: six decimals at most, a decimal point and no zeros at the end. */
export const fieldText = (value: number): string => String(rounded(value, 6) + 0);

/** A stored number in a field that shows few decimals. What is there must not read as nothing. */
export function entryText(value: number, precision: number): string {
  // Less than a millionth is nothing but rounding.
  const shown = rounded(value, precision) || Number(rounded(value, 6).toPrecision(3));
  return String(shown + 0);
}

/** A part's size as the status line reads it: the numbers of its fields, with their unit. */
export const sizeText = (size: Vec3, { unit, precision }: Pick<Preferences, "unit" | "precision">): string =>
  `${size.map((length) => entryText(length / unitFactor(unit), precision)).join(" × ")} ${unit}`;

/** A length as it is read beside the model. Below one unit it gets more decimals, or it might read as nothing. */
export function lengthText(length: number, { unit, precision }: Pick<Preferences, "unit" | "precision">): string {
  const value = length / unitFactor(unit);
  return `${czechNumber(value, value < 1 ? Math.max(precision, 5) : precision)} ${unit}`;
}
