/** One JSON request to the cloud server. */
import { Refusal } from "../core/model/refusal.ts";
import { SITE_URL } from "../core/platform/site.ts";

/** Where the cloud server answers. */
export const SYNC_URL = `${SITE_URL}/api`;

export interface ServerRequest {
  method?: "GET" | "POST" | "DELETE";
  token?: string;
  json?: unknown;
  /** Milliseconds until the answer must be here whole. */
  timeout?: number;
  /** Lets the request outlive the page. */
  keepalive?: boolean;
}

export interface ServerAnswer {
  status: number;
  /** The body; empty when it was no JSON object. */
  data: Readonly<Record<string, unknown>>;
}

/** For a whole project on a slow line. */
export const TRANSFER_MS = 180_000;

export const OUTDATED_SERVER = "Synchronizační server je potřeba aktualizovat na šifrovanou verzi.";
export const OFFLINE = "Bez připojení k internetu nebo k serveru.";

/** Fails only when no answer arrives; `unreachable` is then what the user reads. */
export async function api(
  path: string,
  { method = "GET", token, json, timeout = 60_000, keepalive = false }: ServerRequest = {},
  unreachable = OFFLINE,
): Promise<ServerAnswer> {
  const headers: Record<string, string> = {};
  if (token) headers.Authorization = `Bearer ${token}`;
  if (json !== undefined) headers["Content-Type"] = "application/json";
  const body = json === undefined ? null : JSON.stringify(json);
  const signal = AbortSignal.timeout(timeout);
  try {
    const response = await fetch(SYNC_URL + path, { method, headers, body, cache: "no-store", keepalive, signal });
    return { status: response.status, data: parsed(await response.text()) };
  } catch (cause) {
    throw new Refusal(signal.aborted ? "Server neodpověděl včas." : unreachable, { cause });
  }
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
  return data;
}

function parsed(text: string): ServerAnswer["data"] {
  try {
    const data: unknown = JSON.parse(text);
    return typeof data === "object" && data !== null ? (data as ServerAnswer["data"]) : {};
  } catch {
    return {};
  }
}

/** What the server says went wrong, or our own words. */
export const refusal = ({ data }: ServerAnswer, otherwise: string): Error =>
  new Refusal(typeof data.error === "string" && data.error ? data.error : otherwise);
