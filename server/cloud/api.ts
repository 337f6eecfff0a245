/** The cloud API: the one door through which every path gets what is sent to it and gives its answer. */
import type { IncomingMessage, ServerResponse } from "node:http";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { Settings } from "../settings.ts";
import { accountPaths } from "./account.ts";
import { announcedBytes, readBody } from "./bodies.ts";
import { type Answer, type Bounds, type Caller, diskFull, malformed, type Path, type Paths, Refusal } from "./calls.ts";
import { type Database, openDatabase } from "./database.ts";
import { forgetExpired } from "./expiry.ts";
import { galleryPaths } from "./gallery.ts";
import { hashOf } from "./guesses.ts";
import { countAttempt, networkOf } from "./limits.ts";
import { moderationPaths } from "./moderation.ts";
import { pairPaths } from "./pair.ts";
import { PIECE } from "./pieces.ts";
import { recordPaths } from "./records.ts";
import { reportPaths } from "./report.ts";
import { openRoom, type Place, SMALL } from "./room.ts";
import { sharePaths } from "./share.ts";
import { telemetryPaths } from "./telemetry.ts";
import { inTurns } from "./turns.ts";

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
  isHealthy(): Promise<boolean>;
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

/** One machine's part of the API; the database may have several. */
export function cloudApi(database: Database, settings: Settings): CloudApi {
  let tidied = Promise.resolve();
  const tidy = () => {
    tidied = forgetExpired(database, settings.keepDeletionsDays).catch(logFailure);
  };
  tidy();
  // Apart, so that nobody who has proven an account ever waits for a stranger.
  const [members, strangers] = [openRoom(), openRoom()];
  const turnOf = inTurns(database);
  /** The accounts that have been here, so that they don't wait behind whoever floods the server from the same place. */
  const met = new Set<string>();
  let health: Promise<boolean> | undefined;
  const hourly = setInterval(tidy, 3_600_000);
  hourly.unref();

  /** Who asks is known before anything is read, and what is read stays within the bounds of its path. */
  async function run(request: IncomingMessage): Promise<Answer> {
    const { pathname, searchParams: query } = new URL(`http://api${request.url}`);
    // The database takes every character but this one.
    if (request.url?.includes("%00")) throw malformed();
    const [, , id = ""] = pathname.split("/");
    const path = pathOf(request.method, pathname) ?? pathOf(request.method, pathname.replace(`/${id}`, "/:id"));
    if (!path) throw new Refusal(404, "Tohle server neumí. Zkus aplikaci aktualizovat.");
    const bytes = path.body ? announcedBytes(request, path.body) : 0;
    const network = networkOf(callerAddress(request, settings.addressHeader));
    const bearer = bearerOf(request);
    const likely = hashOf(bearer);
    const line = turnOf(met.has(likely) ? likely : network);
    const caller = await path.who({ database: line, settings, query, bearer, network });
    if (caller.account) met.add(caller.account);
    const own = caller.account ? turnOf(caller.account) : line;
    // Anybody can make accounts and fill them, so what the disk has left is for those who were here before.
    if (path.body && path.body.bytes > SMALL && !caller.isSettled && (await database.isNearlyFull())) throw diskFull();
    if (path.limit) await countAttempt(own, path.limit(settings), caller);

    const place = await enter(request, caller, bytes);
    try {
      const body = path.body ? await readBody(request, bytes, path.body, place) : {};
      const answer = await path.answer({ database: own, settings, query, caller, id, body });
      if (!(Symbol.asyncIterator in answer.body)) return answer;
      return { ...answer, body: readInTurn(answer.body, () => enter(request, caller, answer.held ?? PIECE)) };
    } finally {
      place.leave();
    }
  }

  const enter = ({ socket }: IncomingMessage, { account, network }: Caller, bytes: number) =>
    (account ? members : strangers).enter({
      caller: account || network,
      network,
      bytes,
      isGone: () => socket.destroyed,
      end: () => socket.destroy(),
    });

  return {
    async answer(request, response) {
      allowOrigins(request, response, settings.corsOrigins);
      if (request.method === "OPTIONS") {
        response.writeHead(204).end();
        return;
      }
      const { status, body, type = "application/json; charset=utf-8" } = await run(request).catch(refusalAnswer);
      response.writeHead(status, {
        "Content-Type": type,
        "Cache-Control": type.startsWith("image/") ? "private, max-age=86400" : "no-store",
        "Content-Security-Policy": "default-src 'none'",
        "X-Content-Type-Options": "nosniff",
      });
      if (Symbol.asyncIterator in body) await pipeline(Readable.from(body), response).catch(logFailure);
      else response.end(JSON.stringify(body));
    },
    isHealthy() {
      // Whoever asks meanwhile gets the same answer.
      health ??= database
        .query("SELECT 1")
        .then(
          () => true,
          () => false,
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

const pathOf = (method = "", pathname: string): (Path & { body?: Bounds }) | undefined => {
  const name = `${method} ${pathname}`;
  return Object.hasOwn(PATHS, name) ? PATHS[name as keyof Paths] : undefined;
};

const bearerOf = ({ headers }: IncomingMessage): string =>
  /^Bearer (\S+)$/.exec(headers.authorization ?? "")?.[1] ?? "";

/** So much goes to a connection at once. */
const GULP = 32_000;

/** Makes the pieces of an answer once there is room for them, and the next one when the last has been taken. */
async function* readInTurn(pieces: AsyncIterable<string | Buffer>, enter: () => Promise<Place>) {
  const place = await enter();
  try {
    place.rest();
    for await (const piece of pieces) {
      place.moved(0);
      const bytes = typeof piece === "string" ? Buffer.from(piece) : piece;
      for (let start = 0; start < bytes.length; start += GULP) {
        const gulp = bytes.subarray(start, start + GULP);
        yield gulp;
        place.moved(gulp.length);
      }
      place.rest();
    }
  } finally {
    place.leave();
  }
}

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
  const isFull = (error as { code?: string }).code === "53100";
  return isFull ? refusalAnswer(diskFull()) : { status: 500, body: { error: "Server má potíže. Zkus to za chvíli." } };
}

/** The sentence only: the details of a database error repeat what was to be written. */
function logFailure(error: unknown): void {
  const { code = "", message } = error as Error & { code?: string };
  // Whoever went away in the middle did nothing wrong.
  if (code === "ERR_STREAM_PREMATURE_CLOSE" || message === "aborted") return;
  console.error(new Date().toISOString(), code, message.slice(0, 200));
}
