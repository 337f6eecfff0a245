/**
 * A number as somebody types or pastes it, in digits with a decimal point: "1 234,5" and "1,234.5" are both 1234.5. Of two
 * signs the last one is the decimal one, and a sign that comes twice only groups digits. Other texts stay.
 */
export function plainNumber(text: string): string {
  const digits = text.replace(/\s/g, "").replace("−", "-");
  const decimal = Math.max(digits.lastIndexOf(","), digits.lastIndexOf("."));
  if (decimal < 0) return digits;
  const sign = digits[decimal] as string;
  const isGrouping = digits.indexOf(sign) < decimal;
  const whole = digits.slice(0, decimal).replace(/[.,]/g, "");
  return `${whole}${isGrouping ? "" : "."}${digits.slice(decimal + 1)}`;
}
