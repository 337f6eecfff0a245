/** The text of a Czech payment code (SPD 1.0), which every bank's app reads. */

import { ibanOf } from "./czech-account.ts";
import { roundedAmount } from "./money.ts";

export interface Payment {
  /** Or a Czech account number, which becomes one. */
  readonly iban: string;
  /** In whole units of the currency. */
  readonly amount?: number;
  readonly currency?: string;
  readonly message?: string;
  /** Only its digits count. */
  readonly vs?: string;
}

/** Empty when no bank could have given the account out: nobody should pay to a slip of the pen. */
export function buildSpdPaymentString(payment: Payment): string {
  const { iban, amount, currency = "CZK", message = "", vs = "" } = payment;
  const account = ibanOf(iban);
  if (!account) return "";
  const symbol = vs.replace(/\D/g, "").slice(0, 10);
  const note = plainAscii(message).slice(0, 60);
  const fields = [
    `ACC:${account}`,
    `AM:${roundedAmount(Math.max(0, amount || 0)).toFixed(2)}`,
    `CC:${plainAscii(currency)}`,
  ];
  if (symbol) fields.push(`X-VS:${symbol}`);
  if (note) fields.push(`MSG:${note}`);
  return ["SPD*1.0", ...fields].join("*");
}

/** Diacritics go; so does everything that would need escaping. */
const plainAscii = (text: string) => text.normalize("NFD").replace(/[^a-z0-9 ._-]/gi, "");
