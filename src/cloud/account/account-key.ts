/**
 * The account's one secret, the sync key: 120 bits as a text that a person can copy from paper. It is made from the
 * name and password on the device and never sent anywhere. Nothing here may ever change its result: a user whose
 * password gives another key than yesterday has lost the account.
 */

/** No I, L, O and U, so that a key read aloud or copied by hand has one meaning. */
const ALPHABET = "0123456789ABCDEFGHJKMNPQRSTVWXYZ";
const PREFIX = "KX-";
const CANONICAL = /^KX(-[0-9A-HJKMNP-TV-Z]{6}){4}$/;
const LOGIN_SALT = "hulvenik-brota-x7:";
const LOGIN_ROUNDS = 310_000;
export const KEY_BYTES = 15;

export const KEY_FORM = "Klíč má tvar KX-XXXXXX-XXXXXX-XXXXXX-XXXXXX.";

/** 15 bytes as 24 symbols in four groups. */
export function keyText(bytes: Uint8Array): string {
  let symbols = "";
  let buffer = 0;
  let bits = 0;
  for (const byte of bytes) {
    buffer = (buffer << 8) | byte;
    bits += 8;
    while (bits >= 5) {
      bits -= 5;
      symbols += ALPHABET[(buffer >> bits) & 31];
    }
  }
  return grouped(symbols);
}

const grouped = (symbols: string): string => PREFIX + (symbols.match(/.{6}/g) ?? []).join("-");

/** A key as somebody typed or pasted it, in its one true form; an empty text when it is no key. */
export function normalizeKey(text: string): string {
  const symbols = text
    .toUpperCase()
    .replace(/[^0-9A-Z]/g, "")
    .replace(/^KX(?=.{24}$)/, "")
    .replaceAll("O", "0")
    .replace(/[IL]/g, "1");
  const key = grouped(symbols);
  return symbols.length === 24 && CANONICAL.test(key) ? key : "";
}

export const generateKey = (): string => keyText(crypto.getRandomValues(new Uint8Array(KEY_BYTES)));

/** The same person writes the name with a capital on one device and without on another. */
export const normalizeUser = (name: string): string => name.trim().toLowerCase().normalize("NFC");

/** The key of a name and a password: slow on purpose, so that passwords cannot be tried by the million. */
export async function keyFromLogin(name: string, password: string): Promise<string> {
  const utf8 = new TextEncoder();
  const secret = await crypto.subtle.importKey("raw", utf8.encode(password), "PBKDF2", false, ["deriveBits"]);
  const salt = utf8.encode(LOGIN_SALT + normalizeUser(name));
  const bits = await crypto.subtle.deriveBits(
    { name: "PBKDF2", hash: "SHA-256", salt, iterations: LOGIN_ROUNDS },
    secret,
    KEY_BYTES * 8,
  );
  return keyText(new Uint8Array(bits));
}
