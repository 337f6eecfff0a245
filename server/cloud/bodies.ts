/** Reads what a caller sends, within the bounds of the path that it is meant for. */
import type { IncomingMessage } from "node:http";
import { type Fields, isRecord } from "../../src/core/model/checks.ts";
import { type Bounds, malformed, tooLarge } from "./calls.ts";
import { type Place, SMALL } from "./room.ts";

/**
 * How much a request is going to send. Browsers always say it; of who doesn't, no more is taken than what needs no room.
 * The content type is required: it is what keeps pages of other origins from writing here without asking first.
 */
export function announcedBytes({ headers }: IncomingMessage, { bytes }: Bounds): number {
  if (!/^application\/json\b/i.test(headers["content-type"] ?? "")) throw malformed();
  const announced = Number(headers["content-length"] ?? Math.min(SMALL, bytes));
  // What follows is read and dropped, because a client that is cut off while sending sees no answer.
  if (announced > bytes) throw tooLarge();
  return announced;
}

/** Reads a JSON object of at most `most` bytes. */
export async function readBody(
  request: IncomingMessage,
  most: number,
  { values }: Bounds,
  place: Place,
): Promise<Fields> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request.iterator({ destroyOnReturn: false })) {
    size += chunk.length;
    if (size > most) {
      request.resume();
      throw tooLarge();
    }
    chunks.push(chunk);
    place.moved(chunk.length);
  }
  place.rest();
  const value = parseWithin(Buffer.concat(chunks).toString("utf8"), values);
  if (!isRecord(value)) throw malformed();
  return value;
}

function parseWithin(text: string, values: number): unknown {
  if (hasMoreValues(text, values)) throw tooLarge();
  try {
    return JSON.parse(text);
  } catch {
    throw malformed();
  }
}

const [QUOTE, BACKSLASH, COMMA, LIST, RECORD] = Array.from('"\\,[{', (sign) => sign.charCodeAt(0));

/** Whether a JSON text holds more than `most` values. Asked before it is parsed; what stands in its strings doesn't count. */
export function hasMoreValues(text: string, most: number): boolean {
  let found = 0;
  for (let at = 0; at < text.length; at++) {
    const sign = text.charCodeAt(at);
    if (sign === QUOTE) at = endOfString(text, at);
    else if ((sign === COMMA || sign === LIST || sign === RECORD) && ++found > most) return true;
  }
  return false;
}

function endOfString(text: string, start: number): number {
  for (let end = text.indexOf('"', start + 1); end > 0; end = text.indexOf('"', end + 1)) {
    let before = end - 1;
    while (text.charCodeAt(before) === BACKSLASH) before--;
    if ((end - before) % 2 === 1) return end;
  }
  return text.length;
}
