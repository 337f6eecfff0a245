/**
 * Standard base64 for large data. The browser's old pair works on texts of one character a byte and is several times slower
 * for a mesh of millions of bytes. Its new way to encode is the fastest, its new way to decode is not.
 */

declare global {
  interface Uint8Array {
    /** Only in newer browsers. */
    toBase64?(): string;
  }
}

const ALPHABET = new TextEncoder().encode("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/");
const PADDING = 61;

const WRONG = 255;
const VALUES = new Uint8Array(256).fill(WRONG);
ALPHABET.forEach((code, value) => {
  VALUES[code] = value;
});

export const encodeBase64 = (bytes: Uint8Array): string => bytes.toBase64?.() ?? encodedHere(bytes);

function encodedHere(bytes: Uint8Array): string {
  const groups = Math.ceil(bytes.length / 3);
  const codes = new Uint8Array(groups * 4);
  for (let group = 0; group < groups; group++) {
    const from = group * 3;
    const bits = (bytes[from]! << 16) | (bytes[from + 1]! << 8) | bytes[from + 2]!;
    const to = group * 4;
    codes[to] = ALPHABET[bits >> 18]!;
    codes[to + 1] = ALPHABET[(bits >> 12) & 63]!;
    codes[to + 2] = ALPHABET[(bits >> 6) & 63]!;
    codes[to + 3] = ALPHABET[bits & 63]!;
  }
  codes.fill(PADDING, codes.length - (groups * 3 - bytes.length));
  return new TextDecoder().decode(codes);
}

/** The bytes of a text, or undefined when it holds anything but whole groups of the alphabet, padded at the end. */
export function decodeBase64(text: string): Uint8Array<ArrayBuffer> | undefined {
  if (text.length % 4) return undefined;
  const codes = new Uint8Array(text.length);
  // A character outside ASCII becomes bytes that the alphabet lacks, so that it is found below like any other.
  new TextEncoder().encodeInto(text, codes);
  const padding = text.endsWith("==") ? 2 : text.endsWith("=") ? 1 : 0;
  codes.fill(ALPHABET[0]!, codes.length - padding);

  const bytes = new Uint8Array((codes.length / 4) * 3);
  let seen = 0;
  for (let from = 0, to = 0; from < codes.length; from += 4, to += 3) {
    const a = VALUES[codes[from]!]!;
    const b = VALUES[codes[from + 1]!]!;
    const c = VALUES[codes[from + 2]!]!;
    const d = VALUES[codes[from + 3]!]!;
    seen |= a | b | c | d;
    bytes[to] = (a << 2) | (b >> 4);
    bytes[to + 1] = (b << 4) | (c >> 2);
    bytes[to + 2] = (c << 6) | d;
  }
  return seen < 64 ? bytes.subarray(0, bytes.length - padding) : undefined;
}
