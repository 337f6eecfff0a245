const formats = new Map<number, Intl.NumberFormat>();

/** A number as the user reads it: decimal comma, groups of three digits, at most the given number of decimals. */
export function czechNumber(value: number, decimals = 2): string {
  let format = formats.get(decimals);
  if (!format) {
    format = new Intl.NumberFormat("cs-CZ", { maximumFractionDigits: decimals });
    formats.set(decimals, format);
  }
  return format.format(value);
}
