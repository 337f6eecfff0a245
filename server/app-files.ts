/** Serves the built page and its files. */
import { existsSync, readFileSync } from "node:fs";
import { type FileHandle, open } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { extname, join, sep } from "node:path";
import { pipeline } from "node:stream/promises";
import type { Responder } from "./listen.ts";

const TYPES = new Map([
  [".html", "text/html; charset=utf-8"],
  [".js", "text/javascript"],
  [".mjs", "text/javascript"],
  [".css", "text/css"],
  [".json", "application/json"],
  [".txt", "text/plain; charset=utf-8"],
  [".wasm", "application/wasm"],
  [".svg", "image/svg+xml"],
  [".png", "image/png"],
  [".jpg", "image/jpeg"],
  [".webp", "image/webp"],
  [".woff2", "font/woff2"],
  [".ttf", "font/ttf"],
  [".mp4", "video/mp4"],
  [".webm", "video/webm"],
]);

/**
 * Mail filters write the "#" of a shared project's link as "%23", some "=" as "%3D", too, and may put words of their own before
 * it. The next filter on the way makes "%2523" of it.
 */
const SPOILT_LINK = /%(?:25)*23share(?:=|%(?:25)*3D)([\w.-]+)/i;

export function appFiles(folder: string): Responder {
  const policy = pagePolicy(folder);
  return async (request, response) => {
    const [, link] = SPOILT_LINK.exec(request.url ?? "") ?? [];
    if (link) {
      response.writeHead(302, { Location: `/app/#share=${link}`, "Cache-Control": "no-store" }).end();
      return;
    }
    const path = filePath(request.url ?? "/");
    const found = await openFile(join(folder, path), folder, request);
    if (!found) {
      // The page asks whether models lie beside it; most installations have none, and that is no error.
      response.writeHead(path.startsWith("/local-models/") ? 204 : 404).end();
      return;
    }
    // Sent with every file: workers obey the policy of their own answer, not that of the page.
    response.setHeader("Content-Security-Policy", policy);
    response.setHeader("X-Content-Type-Options", "nosniff");
    response.setHeader("Referrer-Policy", "no-referrer");
    response.setHeader("Content-Type", TYPES.get(extname(path)) ?? "application/octet-stream");
    // The build puts a hash into the names under assets/.
    response.setHeader(
      "Cache-Control",
      path.startsWith("/assets/") ? "public, max-age=31536000, immutable" : "no-cache",
    );
    // Installed apps ask for the news of releases from their own origin.
    if (path === "/latest.json") response.setHeader("Access-Control-Allow-Origin", "*");
    try {
      await send(found, request, response);
    } finally {
      await found.file.close();
    }
  };
}

/** The page's own policy, written once in its head; only the header can forbid other sites to frame the page. */
function pagePolicy(folder: string): string {
  const page = join(folder, "index.html");
  if (!existsSync(page)) throw new Error(`The app is not built: ${page} is missing.`);
  const [, policy] = /http-equiv="content-security-policy"\s+content="([^"]+)"/i.exec(readFileSync(page, "utf8")) ?? [];
  if (!policy) throw new Error(`${page} has no Content-Security-Policy.`);
  return `${policy}; frame-ancestors 'none'`;
}

/** Pages are asked for without their ending. Links that people send one another name the app as /app/. */
function filePath(url: string): string {
  const path = url.replace(/[?#].*/s, "").replace(/^\/app\//, "/");
  if (path.endsWith("/")) return `${path}index.html`;
  return extname(path) ? path : `${path}.html`;
}

interface Found {
  file: FileHandle;
  encoding?: "br";
}

/** The build's names need no escapes, so none are understood. */
async function openFile(path: string, folder: string, { headers }: IncomingMessage): Promise<Found | undefined> {
  if (!path.startsWith(folder + sep)) return undefined;
  if (/\bbr\b/.test(String(headers["accept-encoding"])) && !headers.range) {
    const file = await open(`${path}.br`).catch(() => undefined);
    if (file) return { file, encoding: "br" };
  }
  const file = await open(path).catch(() => undefined);
  return file && { file };
}

async function send({ file, encoding }: Found, { method, headers }: IncomingMessage, response: ServerResponse) {
  const { size, mtimeMs } = await file.stat();
  const tag = `"${size.toString(36)}-${Math.round(mtimeMs).toString(36)}"`;
  response.setHeader("ETag", tag);
  response.setHeader("Vary", "Accept-Encoding");
  if (encoding) response.setHeader("Content-Encoding", encoding);
  if (headers["if-none-match"] === tag) {
    response.writeHead(304).end();
    return;
  }
  const { start, end } = wantedPart(headers.range, size);
  const isPart = end - start + 1 < size;
  if (isPart) response.setHeader("Content-Range", `bytes ${start}-${end}/${size}`);
  response.writeHead(isPart ? 206 : 200, { "Accept-Ranges": "bytes", "Content-Length": end - start + 1 });
  if (method === "HEAD" || size === 0) response.end();
  // Whoever jumps about in a video leaves many answers half read.
  else await pipeline(file.createReadStream({ start, end, autoClose: false }), response).catch(() => {});
}

/** Players ask for parts of a video. A wish that makes no sense gets the whole file, as the standard allows. */
function wantedPart(range: string | undefined, size: number): { start: number; end: number } {
  const [, from = "", to = ""] = /^bytes=(\d*)-(\d*)$/.exec(range ?? "") ?? [];
  const last = size - 1;
  const part = from
    ? { start: Number(from), end: to ? Math.min(Number(to), last) : last }
    : { start: to ? Math.max(0, size - Number(to)) : 0, end: last };
  return part.start <= part.end ? part : { start: 0, end: last };
}
