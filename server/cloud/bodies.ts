/** Takes what a caller sends, within the bounds of the path that it is meant for. */
import type { IncomingMessage } from "node:http";
import { type Fields, isRecord } from "../../src/core/model/checks.ts";
import { type Bounds, diskFull, malformed, tooLarge } from "./calls.ts";
import { type Disk, hasRoom, openScratch, SMALL } from "./scratch.ts";

/**
 * How much a request is going to send. Browsers always say it; of who doesn't, no more is taken than what needs no file.
 * The content type is required: it is what keeps pages of other origins from writing here without asking first.
 */
export function announcedBytes({ headers }: IncomingMessage, { bytes }: Bounds): number {
  if (!/^application\/json\b/i.test(headers["content-type"] ?? "")) throw malformed();
  const announced = Number(headers["content-length"] ?? Math.min(SMALL, bytes));
  // What follows is read and dropped, because a client that is cut off while sending sees no answer.
  if (announced > bytes) throw tooLarge();
  return announced;
}

/** What has arrived whole. */
export interface Parcel {
  text(): Promise<string>;
  drop(): Promise<void>;
}

export async function receive(
  request: IncomingMessage,
  most: number,
  disk: Disk,
  isSettled?: boolean,
): Promise<Parcel> {
  if (most <= SMALL) {
    const chunks: Buffer[] = [];
    for await (const chunk of upTo(request, most)) chunks.push(chunk);
    return { text: async () => Buffer.concat(chunks).toString("utf8"), drop: async () => {} };
  }
  const file = await openScratch(disk);
  let size = 0;
  try {
    for await (const chunk of upTo(request, most)) {
      if (!(await hasRoom(disk, isSettled))) throw diskFull();
      await file.writeFile(chunk);
      size += chunk.length;
    }
  } catch (error) {
    await file.close();
    throw error;
  }
  return {
    text: async () => (await file.read(Buffer.allocUnsafe(size), 0, size, 0)).buffer.toString("utf8"),
    drop: () => file.close(),
  };
}

async function* upTo(request: IncomingMessage, most: number): AsyncGenerator<Buffer, void> {
  let size = 0;
  try {
    for await (const chunk of request.iterator({ destroyOnReturn: false })) {
      size += chunk.length;
      if (size > most) throw tooLarge();
      yield chunk;
    }
  } finally {
    // A client that is cut off while sending sees no answer.
    request.resume();
  }
}

/** Reads a JSON object of at most so many values. */
export function parseFields(text: string, { values }: Bounds): Fields {
  if (hasMoreValues(text, values)) throw tooLarge();
  const value = parsed(text);
  if (!isRecord(value)) throw malformed();
  return value;
}

function parsed(text: string): unknown {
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
