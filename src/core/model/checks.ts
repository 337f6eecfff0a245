/** The small questions of which every validator is made. Whatever they are asked about may come from a stranger's file. */

export type Fields = Readonly<Record<string, unknown>>;

/** A list is no record. */
export function isRecord(value: unknown): value is Fields {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** Both ends belong to the range; a text, NaN or an infinity lies in none. */
export function isWithin(value: unknown, min: number, max: number): value is number {
  return typeof value === "number" && value >= min && value <= max;
}

export function isWholeWithin(value: unknown, min: number, max: number): value is number {
  return Number.isInteger(value) && isWithin(value, min, max);
}

export function isVector(value: unknown, length: number, min: number, max: number): value is readonly number[] {
  return Array.isArray(value) && value.length === length && value.every((part) => isWithin(part, min, max));
}

export function isText(value: unknown, longest: number): value is string {
  return typeof value === "string" && value.length <= longest;
}

export function isOneOf(value: unknown, choices: readonly unknown[]): boolean {
  return choices.includes(value);
}

/** Only a missing field counts as absent: null is a value, and mostly a wrong one. */
export function isAbsentOr(value: unknown, accepts: (present: unknown) => boolean): boolean {
  return value === undefined || accepts(value);
}

/** What each field of a record may be: the compiler asks it of every new one. */
export type RulesFor<Type> = { readonly [Field in keyof Required<Type>]: (value: unknown) => boolean };

export const isRecordOf =
  <Type>(rules: RulesFor<Type>) =>
  (value: unknown): value is Type =>
    isRecord(value) &&
    Object.entries<(field: unknown) => boolean>(rules).every(([name, accepts]) => accepts(value[name]));

/** Asks once for each record: records never change, so what has passed need not be looked at again. */
export function askingOnce<Accepted extends object>(
  accepts: (value: unknown) => value is Accepted,
): (value: unknown) => value is Accepted {
  const accepted = new WeakSet<object>();
  return (value): value is Accepted => {
    if (accepted.has(value as object)) return true;
    if (!accepts(value)) return false;
    accepted.add(value);
    return true;
  };
}
