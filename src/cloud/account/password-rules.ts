/** What a new account's password must not be. Existing accounts are never measured by these rules. */
import { normalizeUser } from "./account-key.ts";

/** The passwords that are tried first everywhere, and here. */
const COMMON = new Set(
  `12345678 123456789 1234567890 password password1 heslo heslo123 heslo1234 qwertzui qwertyui qwertz123 qwerty123
  abcd1234 aaaaaaaa 11111111 00000000 iloveyou zelvorn trelmo martin123`.split(/\s+/),
);

/** Why the password is refused, or an empty text. */
export function passwordProblem(name: string, password: string): string {
  const lower = password.toLowerCase();
  const user = normalizeUser(name);
  if (password.length < 8) return "Heslo musí mít aspoň 8 znaků.";
  if (COMMON.has(lower) || /^(.)\1+$/su.test(lower) || /^[0-9]{1,11}$/.test(password)) {
    return "Tohle heslo je moc snadné na uhodnutí. Zkus delší, třeba tři slova.";
  }
  if (user.length >= 3 && lower.includes(user)) return "Heslo nesmí obsahovat jméno.";
  return "";
}
