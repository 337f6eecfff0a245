/** What kind of document a file is, and whether it is one that can be read as text. */

export type DocumentKind = "pdf" | "image" | "html" | "table" | "text";

/** Bytes as text, one character for each, so that the beginnings of files can be written down. A point is any byte. */
const BEGINNINGS: readonly [kind: DocumentKind, start: RegExp][] = [
  ["pdf", /^%PDF/],
  ["image", /^(\xff\xd8\xff|\x89PNG....|RIFF....WEBP|GIF8|BM)/s],
];
const NAMES: readonly [kind: DocumentKind, type: RegExp, name: RegExp][] = [
  ["pdf", /^application\/pdf$/i, /\.pdf$/i],
  ["image", /^image\//i, /\.(jpe?g|png|webp|gif|bmp|hei[cf]|avif)$/i],
  ["html", /^text\/html$/i, /\.html?$/i],
  ["table", /^text\/csv$/i, /\.csv$/i],
];

/** The content counts more than the name. */
export function detectMagicType(bytes: Uint8Array, { name, type }: Pick<File, "name" | "type">): DocumentKind {
  const start = String.fromCharCode(...bytes.subarray(0, 12));
  const [byContent] = BEGINNINGS.find(([, beginning]) => beginning.test(start)) ?? [];
  const [byName] = NAMES.find(([, types, names]) => types.test(type) || names.test(name)) ?? [];
  return byContent ?? byName ?? "text";
}

const LOOKED_AT = 2000;
const MOST_UNREADABLE = 0.08;

export function isReadable(text: string): boolean {
  const sample = text.slice(0, LOOKED_AT);
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what tells that a file is no text.
  const unreadable = sample.match(/[\0-\x08\x0e-\x1f\x7f-\x9f\ufffd]/g)?.length ?? 0;
  return unreadable <= sample.length * MOST_UNREADABLE;
}

/** What shops write by name. */
const SIGNS = new Map([
  ["nbsp", " "],
  ["quot", '"'],
  ["euro", "€"],
  ["times", "×"],
  ["ndash", "–"],
  ["szlig", "ß"],
]);
const ACCENTS = new Map([
  ["acute", "\u0301"],
  ["caron", "\u030c"],
  ["ring", "\u030a"],
  ["uml", "\u0308"],
]);

/** The text of a page, a line for each row and paragraph, and tabs between cells. It is read, and never shown as a page. */
export const textOfHtml = (html: string): string =>
  html
    .replace(/<(script|style)\b.*?(<\/\1\s*>|$)/gis, " ")
    .replace(/<\/(?:tr|p|div|li|h[1-6])\s*>|<br\s*\/?>/gi, "\n")
    .replace(/<\/t[dh]\s*>/gi, "\t")
    .replace(/<[^<>]*>/g, " ")
    .replace(/&amp;/gi, "&")
    .replace(/&#(?:x([\da-f]+)|(\d+));/gi, (_, hex, decimal) => String.fromCharCode(Number(decimal ?? `0x${hex}`)))
    .replace(/&([a-z])(acute|caron|ring|uml);/gi, (_, letter, accent) =>
      `${letter}${ACCENTS.get(accent.toLowerCase())}`.normalize(),
    )
    .replace(/&([a-z]+);/gi, (sign, name) => SIGNS.get(name.toLowerCase()) ?? sign);

/** A line for each row, and tabs between cells. Where the comma is the decimal point, semicolons stand between them. */
export function textOfTable(csv: string): string {
  if (csv.includes("\t")) return csv;
  const semicolons = csv.match(/;/g)?.length ?? 0;
  const cells = semicolons >= csv.trim().split("\n").length ? /"((?:[^"]|"")*)"|;/g : /"((?:[^"]|"")*)"|,/g;
  return csv.replace(
    cells,
    (_, quoted?: string) => quoted?.replace(/""|\s+/g, (sign) => sign.trim()[0] ?? " ") ?? "\t",
  );
}
