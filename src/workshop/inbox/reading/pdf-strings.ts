/**
 * Finds texts in the bytes of a PDF without a real reader, which could not be loaded. It knows nothing of pages and fonts, but
 * many invoices hold their texts as they are. Every search goes on where the last one ended: most of a file is no text.
 */
import { isGarbageLine } from "../recognition/invoice-lines.ts";

const STRING = String.raw`\(((?:[^()\\]|\\[\s\S]){0,9999})\)`;
const STRINGS = new RegExp(STRING, "g");
const SHOWN_STRINGS = new RegExp(`${STRING}\\s*(?:Tj|'|")`, "g");

export async function extractPdfFallbackText(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  // One character for each byte, so that a place in the text is a place in the file.
  const text = new TextDecoder("windows-1252").decode(bytes);
  const streams = await Promise.all(
    spans(text, /\bstream\r?\n/g, /\r?\n?endstream/g).map(([start, end]) => inflated(bytes.subarray(start, end))),
  );
  const pages = streams.filter((stream) => /\bBT\b/.test(stream));
  return [text, ...pages].map(stringsIn).filter(Boolean).join("\n");
}

/** Where the content between each beginning and the next end lies. */
function spans(text: string, beginning: RegExp, end: RegExp): [start: number, end: number][] {
  const found: [number, number][] = [];
  for (let from = 0; ; ) {
    beginning.lastIndex = from;
    if (!beginning.test(text)) return found;
    end.lastIndex = beginning.lastIndex;
    const closing = end.exec(text);
    if (!closing) return found;
    found.push([beginning.lastIndex, closing.index]);
    from = end.lastIndex;
  }
}

/** First the strings that are shown alone, then those that are lists of pieces. */
function stringsIn(content: string): string {
  const alone = [...content.matchAll(SHOWN_STRINGS)].map(([, string = ""]) => unescaped(string));
  const lists = spans(content, /\[/g, /\]\s*TJ/g).map(([start, end]) =>
    [...content.slice(start, end).matchAll(STRINGS)].map(([, string = ""]) => unescaped(string)).join(""),
  );
  return [...alone, ...lists].filter((string) => string.trim() && !isGarbageLine(string)).join("\n");
}

const unescaped = (string: string): string =>
  string.replace(/\\([()\\n])/g, (_, character: string) => (character === "n" ? "\n" : character));

/** Nothing for pictures, fonts and whatever else is packed in other ways. */
async function inflated(stream: Uint8Array<ArrayBuffer>): Promise<string> {
  try {
    return await new Response(new Blob([stream]).stream().pipeThrough(new DecompressionStream("deflate"))).text();
  } catch {
    return "";
  }
}
