/** Reads the letters of a text file as its program wrote them: tables and saved mails are often older than UTF-8. */

const UTF_16 = new Map([
  ["255 254", "utf-16le"],
  ["254 255", "utf-16be"],
]);
/** What programs in Czech, Slovak and Polish write otherwise. German letters and the euro have the same places in it. */
const ONE_BYTE = "windows-1250";

export function decodedText(bytes: Uint8Array): string {
  const marked = UTF_16.get(bytes.subarray(0, 2).join(" "));
  if (marked) return new TextDecoder(marked).decode(bytes);
  const text = new TextDecoder().decode(bytes);
  const countOf = (letters: RegExp) => text.match(letters)?.length ?? 0;
  // A damaged letter or two don't make it another kind of text.
  return countOf(/\ufffd/g) > countOf(/[\x80-\ufffc]/g) ? new TextDecoder(ONE_BYTE).decode(bytes) : text;
}
