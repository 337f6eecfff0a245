/** One JSON request to the cloud server. */
import { isRecord } from "../core/model/checks.ts";
import { Refusal, type RefusalOptions } from "../core/model/refusal.ts";
import { SITE_URL } from "../core/platform/site.ts";

/** Where the cloud server answers. */
export const SYNC_URL = `${SITE_URL}/api`;

export interface ServerRequest {
  method?: "GET" | "POST" | "DELETE";
  token?: string;
  /** The secret of the device, wherever an account is concerned. */
  device?: string | undefined;
  json?: unknown;
  /** What the server's own answer always holds. Whoever says that all is well without it has stored nothing. */
  expects?: string;
  /** Milliseconds until the next part of the answer must be here, besides what a slow line needs to send the request. */
  timeout?: number;
  /** Lets the request outlive the page. */
  keepalive?: boolean;
  /** Ends the request, which then fails with the signal's reason. */
  signal?: AbortSignal;
}

export interface ServerAnswer {
  status: number;
  /** The body; empty when a failure brought no JSON object. */
  data: Readonly<Record<string, unknown>>;
}

/**
 * Bytes per millisecond of the slowest line: a phone that has used up its data has 64 kbit/s. No browser tells how far it is
 * with sending.
 */
const SLOWEST = 6;

/** For what the server has to work on for a while. */
export const TRANSFER_MS = 180_000;

export const OUTDATED_SERVER = "Synchronizační server je potřeba aktualizovat na šifrovanou verzi.";
export const OFFLINE = "Bez připojení k internetu nebo k serveru.";

/** The login page of a public network answers everything in the server's place, and says that all is well. */
export const STRANGER = "Místo serveru odpověděla jiná stránka, nejspíš přihlášení k veřejné Wi-Fi.";

/** What the app concludes about the account from these must come from the server itself, which always gives its reason. */
const VERDICTS: ReadonlySet<number> = new Set([401, 409]);

/** Fails only when no answer of the server arrives; `unreachable` is then what the user reads. */
export async function api(
  path: string,
  { method = "GET", token, device, json, timeout = 30_000, keepalive = false, signal }: ServerRequest = {},
  unreachable = OFFLINE,
): Promise<ServerAnswer> {
  const headers: Record<string, string> = {};
  if (token) headers.Authorization = `Bearer ${token}`;
  // Among the usual headers: older servers let other origins send no others, and proxies write addresses into their logs.
  if (device) headers.Accept = `application/json;device=${device}`;
  if (json !== undefined) headers["Content-Type"] = "application/json";
  const body = json === undefined ? null : JSON.stringify(json);
  const silence = new AbortController();
  let wait: ReturnType<typeof setTimeout> | undefined;
  const goOn = (sending = 0) => {
    clearTimeout(wait);
    wait = setTimeout(() => silence.abort(), timeout + sending);
  };
  const ending = signal ? AbortSignal.any([signal, silence.signal]) : silence.signal;
  let answer: { status: number; text: string };
  goOn((body?.length ?? 0) / SLOWEST);
  try {
    const request = { method, headers, body, cache: "no-store", keepalive, signal: ending } as const;
    const response = await fetch(SYNC_URL + path, request);
    answer = { status: response.status, text: await textOf(response, goOn) };
  } catch (cause) {
    signal?.throwIfAborted();
    throw new Refusal(silence.signal.aborted ? "Server neodpověděl včas." : unreachable, { cause });
  } finally {
    clearTimeout(wait);
  }
  const data = parsed(answer.text);
  if (!data && (answer.status < 300 || VERDICTS.has(answer.status))) throw new Refusal(STRANGER);
  return { status: answer.status, data: data ?? {} };
}

function textOf({ body }: Response, onPart: () => void): Promise<string> {
  const heard = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(part, text) {
      onPart();
      text.enqueue(part);
    },
  });
  return new Response(body?.pipeThrough(heard)).text();
}

/** What the server answers when all went well; every other answer fails with its own words, or with `otherwise`. */
export async function ask(
  path: string,
  request: ServerRequest,
  otherwise: (status: number) => string,
): Promise<ServerAnswer["data"]> {
  const answer = await api(path, request);
  const { status, data } = answer;
  if (status < 200 || status > 299) throw refusal(answer, otherwise(status));
  if (request.expects && data[request.expects] === undefined) throw new Refusal(STRANGER);
  return data;
}

function parsed(text: string): ServerAnswer["data"] | undefined {
  try {
    const data: unknown = JSON.parse(text);
    return isRecord(data) ? data : undefined;
  } catch {
    return undefined;
  }
}

/** What the server says went wrong, or our own words. */
export const refusal = ({ data }: ServerAnswer, otherwise: string, options?: RefusalOptions): Error =>
  new Refusal(typeof data.error === "string" && data.error ? data.error : otherwise, options);
