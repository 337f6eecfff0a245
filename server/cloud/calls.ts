/** What a path of the API gets and gives. A path family is one file that exports its `Paths`. */
import type { IncomingMessage } from "node:http";
import { type Fields, isRecord } from "../../src/core/model/checks.ts";
import type { Settings } from "../settings.ts";
import type { Database } from "./database.ts";

/** Where the app finds the API on its own origin. */
export const API_ROOT = "/api";

export interface Call {
  database: Database;
  settings: Settings;
  request: IncomingMessage;
  query: URLSearchParams;
  /** The `:id` of the path, or an empty text. */
  id: string;
  /** Whom the limits count: the caller's network address. */
  caller: string;
}

export interface Answer {
  status: number;
  /** A record to send as JSON, or the JSON text itself in pieces when it is too long to hold at once. */
  body: object | AsyncIterable<string> | Buffer;
  /** What the bytes of a buffer are. */
  type?: string;
}

/** Keys such as "POST /pair/:id" and "POST /gallery/:id/like"; a path that is written out goes before one with `:id`. */
export type Paths = Readonly<Record<string, (call: Call) => Promise<Answer>>>;

/** A refusal with the sentence that the person reads. */
export class Refusal extends Error {
  readonly status: number;
  /** What the app has to know besides. */
  readonly details: Fields;
  constructor(status: number, message: string, details: Fields = {}) {
    super(message);
    this.status = status;
    this.details = details;
  }
}

export const malformed = () => new Refusal(400, "Server požadavku nerozumí. Zkus aplikaci aktualizovat.");

/**
 * Reads a JSON object of at most `limit` bytes and `mostParts` entries. The content type is required: it is what keeps
 * pages of other origins from writing here without asking first.
 */
export async function readRecord(request: IncomingMessage, limit: number, mostParts = Infinity): Promise<Fields> {
  if (!/^application\/json\b/i.test(request.headers["content-type"] ?? "")) throw malformed();
  let chunks: Buffer[] = [];
  let size = 0;
  // A body that is too long is still read to its end: a client that is cut off while sending sees no answer.
  for await (const chunk of request) {
    size += chunk.length;
    if (size <= limit) chunks.push(chunk);
    else chunks = [];
  }
  const body = Buffer.concat(chunks);
  if (size > limit || hasMoreParts(body, mostParts)) throw new Refusal(413, "Data jsou na server příliš velká.");
  const value = parsed(body.toString("utf8"));
  if (!isRecord(value)) throw malformed();
  return value;
}

/** Asked before the text is parsed: millions of tiny entries take seconds, and many times the room of their text. */
function hasMoreParts(body: Buffer, most: number): boolean {
  let found = 0;
  for (const sign of most === Infinity ? [] : [",", "[", "{"])
    for (let at = body.indexOf(sign); at >= 0; at = body.indexOf(sign, at + 1)) if (++found > most) return true;
  return false;
}

/** The database's texts hold every character but one. */
export const storable = (text: string): string => text.replaceAll("\0", "");

/** Sealed bytes as the app sends them: standard base64, so nothing in it needs an escape. */
export const isBlob = (value: unknown): value is string =>
  typeof value === "string" && /^[A-Za-z0-9+/]+={0,2}$/.test(value);

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw malformed();
  }
}
