/** Money is kept in hundredths of the user's currency; amounts are never converted. */

export type Currency = "CZK" | "EUR";

/** The tiny addend makes 1.005 give 101, not 100. */
export const cents = (amount: number): number => Math.round((amount + Number.EPSILON) * 100);

const formats = new Map<Currency, Intl.NumberFormat>();

/** An amount as the user reads it: "1 746,11 Kč". */
export function currency(hundredths: number, code: Currency): string {
  let format = formats.get(code);
  if (!format) {
    format = new Intl.NumberFormat("cs-CZ", { style: "currency", currency: code });
    formats.set(code, format);
  }
  return format.format(hundredths / 100);
}
