/** The cloud API: the one door through which every path gets what is sent to it and gives its answer. */
import type { IncomingMessage, ServerResponse } from "node:http";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { Fields } from "../../src/core/model/checks.ts";
import type { Settings } from "../settings.ts";
import { accountPaths, requireShare } from "./account.ts";
import { announcedBytes, parseFields, receive } from "./bodies.ts";
import {
  type Answer,
  type Bounds,
  type Caller,
  diskFull,
  malformed,
  type Path,
  type Paths,
  type Piece,
  Refusal,
} from "./calls.ts";
import { type Database, openDatabase } from "./database.ts";
import { forgetExpired } from "./expiry.ts";
import { galleryPaths } from "./gallery.ts";
import { answerKey, hashOf } from "./guesses.ts";
import { countAttempt, networkOf, tooMany } from "./limits.ts";
import { isOutdated } from "./migrations.ts";
import { moderationPaths } from "./moderation.ts";
import { pairPaths } from "./pair.ts";
import { workInTurns } from "./places.ts";
import { recordPaths } from "./records.ts";
import { reportPaths } from "./report.ts";
import { hasRoom, putAside, SMALL } from "./scratch.ts";
import { sharePaths } from "./share.ts";
import { telemetryPaths } from "./telemetry.ts";

const PATHS: Paths = {
  ...accountPaths,
  ...recordPaths,
  ...pairPaths,
  ...sharePaths,
  ...telemetryPaths,
  ...reportPaths,
  ...galleryPaths,
  ...moderationPaths,
};

export interface CloudApi {
  /** Answers a request whose `url` begins at the API's own root. */
  answer(request: IncomingMessage, response: ServerResponse): Promise<void>;
  /** "ok", or what is wrong. */
  health(): Promise<string>;
  close(): Promise<void>;
}

export async function openCloudApi(settings: Settings): Promise<CloudApi> {
  const database = await openDatabase(settings);
  const api = cloudApi(database, settings);
  return {
    ...api,
    async close() {
      await api.close();
      await database.close();
    },
  };
}

/** Requests of one account at the same time. What is on its way lies on the disk, and is to be no more than it may store. */
const MOST_OPEN = 50;

/** Whoever has gone away while waiting for a turn is owed nothing more. */
function requireListener({ destroyed }: ServerResponse): void {
  if (destroyed) throw new Error("aborted");
}

/** One machine's part of the API; the database may have several. */
export function cloudApi(database: Database, settings: Settings): CloudApi {
  let tidied = Promise.resolve();
  const tidy = () => {
    tidied = requireTables()
      .then(() => forgetExpired(database, settings.keepDeletionsDays))
      .catch(logFailure);
  };
  tidy();
  const workFor = workInTurns(database.connections);
  /** The devices of accounts that have been here, so that they don't wait behind whoever floods the server from the same place. */
  const met = new Set<string>();
  /** How many requests of an account are under way. */
  const open = new Map<string, number>();
  let health: Promise<string> | undefined;
  const hourly = setInterval(tidy, 3_600_000);
  hourly.unref();

  /** What an older server writes may be missing something by now. */
  async function requireTables() {
    if (await isOutdated(database)) throw new Refusal(503, "Server se právě aktualizuje. Zkus to za chvíli.");
  }

  /** Who asks is known before anything is read, and what is read stays within the bounds of its path. */
  async function run(request: IncomingMessage, response: ServerResponse): Promise<Answer> {
    const { pathname, searchParams: query } = new URL(`http://api${request.url}`);
    // The database takes every character but this one.
    if (request.url?.includes("%00")) throw malformed();
    const [, , id = ""] = pathname.split("/");
    const path = pathOf(request.method, pathname, id);
    const { body: bounds } = path;
    const bytes = bounds ? announcedBytes(request, bounds) : 0;
    const network = networkOf(callerAddress(request, settings.addressHeader));
    const bearer = bearerOf(request);
    const device = deviceOf(request) ?? `network ${network}`;
    const asking = { database, settings, query, bearer, network, device };
    const account = hashOf(bearer);
    const likely = { network, device, account: met.has(answerKey(account, device)) ? account : "" };

    async function identify(): Promise<Caller> {
      requireListener(response);
      await requireTables();
      const caller = await path.who(asking);
      if (path.limit) await countAttempt(database, path.limit(settings), caller);
      if (caller.account) {
        met.add(answerKey(caller.account, device));
        countOpen(caller.account, response);
      }
      // What an account sends may make room.
      else if (bounds && bounds.bytes > SMALL) await requireShare(database, database.disk, caller, bytes);
      return caller;
    }
    async function answerTo(caller: Caller, body: Fields): Promise<Answer> {
      requireListener(response);
      const answer = await path.answer({ database, settings, query, caller, id, body });
      return Symbol.asyncIterator in answer.body ? { ...answer, body: deliver(answer.body, caller) } : answer;
    }

    if (!bounds) return workFor(likely, async () => answerTo(await identify(), {}));
    const caller = await workFor(likely, identify);
    if (bytes > SMALL && !(await hasRoom(database.disk, caller.isSettled))) throw diskFull();
    const parcel = await receive(request, bytes, database.disk, caller.isSettled);
    try {
      return await workFor(caller, async () => answerTo(caller, parseFields(await parcel.text(), bounds)));
    } finally {
      await parcel.drop();
    }
  }

  function countOpen(account: string, response: ServerResponse) {
    const now = (open.get(account) ?? 0) + 1;
    if (now > MOST_OPEN) throw tooMany(account, 1);
    requireListener(response);
    open.set(account, now);
    response.once("close", () => {
      const left = (open.get(account) ?? 0) - 1;
      if (left > 0) open.set(account, left);
      else open.delete(account);
    });
  }

  /** Makes the next piece of an answer when the last has been taken. */
  async function* deliver(pieces: AsyncIterable<Piece>, caller: Caller): AsyncGenerator<Buffer, void> {
    const making = pieces[Symbol.asyncIterator]();
    const next = async () => {
      const { done, value } = await making.next();
      if (done) return undefined;
      return putAside(
        Buffer.from(typeof value === "function" ? await value() : value),
        database.disk,
        caller.isSettled,
      );
    };
    for (let piece = await workFor(caller, next); piece; piece = await workFor(caller, next)) yield* piece;
  }

  return {
    async answer(request, response) {
      allowOrigins(request, response, settings.corsOrigins);
      if (request.method === "OPTIONS") {
        response.writeHead(204).end();
        return;
      }
      const {
        status,
        body,
        type = "application/json; charset=utf-8",
      } = await run(request, response).catch(refusalAnswer);
      response.writeHead(status, {
        "Content-Type": type,
        "Cache-Control": type.startsWith("image/") ? "private, max-age=86400" : "no-store",
        "Content-Security-Policy": "default-src 'none'",
        "X-Content-Type-Options": "nosniff",
      });
      if (Symbol.asyncIterator in body) await pipeline(Readable.from(body), response).catch(logFailure);
      else response.end(JSON.stringify(body));
    },
    health() {
      // Whoever asks meanwhile gets the same answer.
      health ??= isOutdated(database)
        .then(
          (isOld) => (isOld ? "older than its database: update this server, too" : "ok"),
          () => "no database",
        )
        .finally(() => {
          health = undefined;
        });
      return health;
    },
    async close() {
      clearInterval(hourly);
      await tidied;
    },
  };
}

function pathOf(method: string | undefined, pathname: string, id: string): Path & { body?: Bounds } {
  const names = [pathname, pathname.replace(`/${id}`, "/:id")].map((name) => `${method} ${name}`);
  const found = names.find((name) => Object.hasOwn(PATHS, name));
  if (!found) throw new Refusal(404, "Tohle server neumí. Zkus aplikaci aktualizovat.");
  return PATHS[found as keyof Paths] as Path;
}

const bearerOf = ({ headers }: IncomingMessage): string =>
  /^Bearer (\S+)$/.exec(headers.authorization ?? "")?.[1] ?? "";

/** It stands among the usual headers, because addresses are written into the logs of proxies. */
const deviceOf = ({ headers }: IncomingMessage) => /;device=[\w-]+/.exec(headers.accept ?? "")?.[0];

/** Behind a proxy everybody has its address; the last entry of the header is the one that the proxy itself wrote. */
function callerAddress(request: IncomingMessage, header: string): string {
  const named =
    header &&
    String(request.headers[header] ?? "")
      .split(",")
      .at(-1)
      ?.trim();
  return named || (request.socket.remoteAddress ?? "");
}

function allowOrigins({ headers }: IncomingMessage, response: ServerResponse, origins: readonly string[]): void {
  response.setHeader("Vary", "Origin");
  if (!headers.origin || !origins.includes(headers.origin)) return;
  response.setHeader("Access-Control-Allow-Origin", headers.origin);
  response.setHeader("Access-Control-Allow-Methods", "GET, POST, DELETE");
  response.setHeader("Access-Control-Allow-Headers", "Authorization, Content-Type");
  response.setHeader("Access-Control-Max-Age", "86400");
}

function refusalAnswer(error: unknown): Answer {
  if (error instanceof Refusal) return { status: error.status, body: { error: error.message, ...error.details } };
  logFailure(error);
  const isFull = ["53100", "ENOSPC"].includes((error as { code?: string }).code ?? "");
  return isFull ? refusalAnswer(diskFull()) : { status: 500, body: { error: "Server má potíže. Zkus to za chvíli." } };
}

/** The sentence only: the details of a database error repeat what was to be written. */
function logFailure(error: unknown): void {
  const { code = "", message } = error as Error & { code?: string };
  // Whoever went away in the middle did nothing wrong.
  if (code === "ERR_STREAM_PREMATURE_CLOSE" || message === "aborted") return;
  console.error(new Date().toISOString(), code, message.slice(0, 200));
}
