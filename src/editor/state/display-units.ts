import { rounded } from "../../core/model/numbers.ts";
import type { Preferences } from "../../core/model/preferences.ts";

/** Millimetres in the unit that lengths are shown in. */
export const unitFactor = (unit: Preferences["unit"]): number => ({ mm: 1, cm: 10, in: 25.4 })[unit] ?? 1;

/** A number as it stands in a field: six decimals at most, a decimal point and no zeros at the end. */
export const fieldText = (value: number): string => String(rounded(value, 6) + 0);
