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

export function rounded(value: number, decimals: number): number {
  const scale = 10 ** decimals;
  return Math.round(value * scale) / scale;
}

/** The nearest value that isn't outside the two; without room between them `least`. */
export const clamped = (value: number, least: number, most: number): number => Math.max(least, Math.min(value, most));

/** The nearest multiple of a step; without a step the value itself. */
export const toStep = (value: number, step: number): number => (step > 0 ? Math.round(value / step) * step : value);
