/** Account numbers as people in Czechia write them: "19-2000145399/0800". */

/** The account's IBAN; empty when a digit is missing or wrong. */
export function czechIban(account: string): string {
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
