/** What a path of the API says of itself, and what it gets and gives. A path family is one file that exports its `Paths`. */
import type { Fields } from "../../src/core/model/checks.ts";
import type { Settings } from "../settings.ts";
import type { Database } from "./database.ts";
import type { Limit } from "./limits.ts";

/** Where the app finds the API on its own origin. */
export const API_ROOT = "/api";

/** Everything that is known of a request before its body is read. */
export interface Asking {
  database: Database;
  settings: Settings;
  query: URLSearchParams;
  /** What the request gives to be recognised by, or an empty text. */
  bearer: string;
  /** The household or machine that it comes from. */
  network: string;
  /** What only this device knows. Older versions of the app don't say it: then all of a network are one. */
  device: string;
}

export interface Caller {
  network: string;
  device: string;
  /** The key of the account in the tables; empty when the caller has proven none. */
  account: string;
  isModerator?: boolean;
  /** Whether the caller has been here for long enough to get the last of the disk. */
  isSettled?: boolean;
}

/** A path never sees the request itself: whatever is sent comes through the one door, which holds it to the path's bounds. */
export interface Call extends Omit<Asking, "bearer" | "network" | "device"> {
  caller: Caller;
  /** The `:id` of the path, or an empty text. */
  id: string;
  /** Empty where the path takes none. */
  body: Fields;
}

/** What is long is made by a function: whoever waits for a slow reader must not hold it. */
export type Piece = string | Buffer | (() => Promise<string>);

export interface Answer {
  status: number;
  /** A small record to send as JSON, or the body itself in pieces, each made when the last has been taken. */
  body: object | AsyncIterable<Piece>;
  /** What the pieces are, if not JSON. */
  type?: string;
}

/** What a body may hold at most. Millions of tiny values take seconds to parse, and many times the room of their text. */
export interface Bounds {
  bytes: number;
  values: number;
}

export interface Path {
  /** Tells who asks, or refuses. */
  who(asking: Asking): Promise<Caller>;
  /** How often one may ask. */
  limit?(settings: Settings): readonly Limit[];
  answer(call: Call): Promise<Answer>;
}

/** Keys such as "POST /pair/:id" and "POST /gallery/:id/like"; a path that is written out goes before one with `:id`. */
export interface Paths {
  readonly [name: `${"GET" | "DELETE"} ${string}`]: Path;
  readonly [name: `POST ${string}`]: Path & { body: Bounds };
}

/** For who says next to nothing. */
export const FEW_WORDS: Bounds = { bytes: 1000, values: 100 };

export const anybody: Path["who"] = async ({ network, device }) => ({ network, device, account: "" });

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
export const diskFull = () => new Refusal(507, "Serveru došlo místo. Data máš dál v zařízení, zkus to později.");
export const tooLarge = () => new Refusal(413, "Data jsou na server příliš velká.");

/** The database's texts hold every character but one. */
export const storable = (text: string): string => text.replaceAll("\0", "");

/** Sealed bytes as the app sends them: standard base64, so nothing in it needs an escape. */
export const isBlob = (value: unknown): value is string =>
  typeof value === "string" && /^[A-Za-z0-9+/]+={0,2}$/.test(value);
