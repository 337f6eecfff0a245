/** The cloud API: finds the path, runs it and writes its answer. */
import type { IncomingMessage, ServerResponse } from "node:http";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { Settings } from "../settings.ts";
import { accountPaths } from "./account.ts";
import { type Answer, type Call, type Paths, Refusal } from "./calls.ts";
import { type Database, openDatabase } from "./database.ts";
import { forgetExpired } from "./expiry.ts";
import { galleryPaths } from "./gallery.ts";
import { networkOf } from "./limits.ts";
import { moderationPaths } from "./moderation.ts";
import { pairPaths } from "./pair.ts";
import { recordPaths } from "./records.ts";
import { reportPaths } from "./report.ts";
import { sharePaths } from "./share.ts";
import { telemetryPaths } from "./telemetry.ts";
import { uploadBytes, uploadRoom } from "./uploads.ts";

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
  const uploads = uploadRoom();
  const hourly = setInterval(tidy, 3_600_000);
  hourly.unref();

  async function run(request: IncomingMessage): Promise<Answer> {
    const { pathname, searchParams } = new URL(`http://api${request.url}`);
    const [, , id = ""] = pathname.split("/");
    const name = [pathname, pathname.replace(`/${id}`, "/:id")]
      .map((path) => `${request.method} ${path}`)
      .find((known) => Object.hasOwn(PATHS, known));
    const path = name && PATHS[name];
    if (!path) throw new Refusal(404, "Tohle server neumí. Zkus aplikaci aktualizovat.");
    const caller = networkOf(callerAddress(request, settings.addressHeader));
    const call: Call = { database, settings, request, query: searchParams, id, caller };
    const leave = await uploads.enter({ caller, bytes: uploadBytes(request) });
    try {
      return await path(call);
    } finally {
      leave();
    }
  }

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
        "Cache-Control": Buffer.isBuffer(body) ? "private, max-age=86400" : "no-store",
        "Content-Security-Policy": "default-src 'none'",
        "X-Content-Type-Options": "nosniff",
      });
      if (Buffer.isBuffer(body)) response.end(body);
      else if (Symbol.asyncIterator in body) await pipeline(Readable.from(body), response).catch(logFailure);
      else response.end(JSON.stringify(body));
    },
    isHealthy: () =>
      database.query("SELECT 1").then(
        () => true,
        () => false,
      ),
    async close() {
      clearInterval(hourly);
      await tidied;
    },
  };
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
  return isFull
    ? { status: 507, body: { error: "Serveru došlo místo. Data máš dál v zařízení, zkus to později." } }
    : { status: 500, body: { error: "Server má potíže. Zkus to za chvíli." } };
}

/** The sentence only: the details of a database error repeat what was to be written. */
function logFailure(error: unknown): void {
  const { code = "", message } = error as Error & { code?: string };
  if (code === "ERR_STREAM_PREMATURE_CLOSE") return;
  console.error(new Date().toISOString(), code, message.slice(0, 200));
}
