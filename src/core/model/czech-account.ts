/** Account numbers, as banks give them out and as people in Czechia write them: "19-2000145399/0800". */

export const WRONG_ACCOUNT = "Číslo účtu není celé, nebo je v něm překlep.";

/** The IBAN of an account that was written in either way; empty when a digit is missing or wrong. */
export function ibanOf(account: string): string {
  const written = account.replace(/\s/g, "").toUpperCase();
  if (written.includes("/")) return czechIban(written);
  return isIban(written) ? written : "";
}

/** Czech and Slovak ones have 24 characters; of all, the check digits leave 1 when the letters count as 10 to 35. */
function isIban(account: string): boolean {
  if (!/^(?:(?:CZ|SK)\d{22}|(?!CZ|SK)[A-Z]{2}\d{2}[A-Z\d]{11,30})$/.test(account)) return false;
  const digits = (account.slice(4) + account.slice(0, 4)).replace(/[A-Z]/g, (letter) => String(parseInt(letter, 36)));
  return BigInt(digits) % 97n === 1n;
}

function czechIban(account: string): string {
  const [, prefix = "", number = "", bank = ""] = /^(?:(\d{1,6})-)?(\d{2,10})\/(\d{4})$/.exec(account) ?? [];
  if (!bank || !isSound(prefix) || !isSound(number)) return "";
  const local = bank + prefix.padStart(6, "0") + number.padStart(10, "0");
  // "CZ" as the digits 12 and 35, and 00 where the check digits will stand.
  const check = 98n - (BigInt(`${local}123500`) % 97n);
  return `CZ${String(check).padStart(2, "0")}${local}`;
}

/** How much each digit counts, from the last to the first. */
const WEIGHTS = [1, 2, 4, 8, 5, 10, 9, 7, 3, 6];

/** Both parts of an account number are chosen so that a slip of the pen shows. */
function isSound(part: string): boolean {
  const sum = [...part].reverse().reduce((total, digit, place) => total + Number(digit) * (WEIGHTS[place] ?? 0), 0);
  return sum % 11 === 0;
}
