import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { api, ask } from "./server-request.ts";

/** Answers half a reply and then falls silent, or breaks off, as the path says. */
const server = createServer((request, response) => {
  response.writeHead(request.url === "/login" ? 401 : 200, { "Content-Type": "application/json" });
  if (request.url === "/upload") setTimeout(() => response.end("{}"), 600);
  else if (request.url === "/text" || request.url === "/login") response.end("<html>");
  else if (request.url === "/empty") response.end("{}");
  else response.write('{"rev":');
  if (request.url === "/slow") for (const part of [1, 2, 3, 4]) setTimeout(() => response.write("1"), part * 150);
  if (request.url === "/slow") setTimeout(() => response.end("}"), 750);
  if (request.url === "/broken") setTimeout(() => response.destroy(), 20);
});

beforeAll(async () => {
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  const send = globalThis.fetch;
  const { port } = server.address() as AddressInfo;
  vi.stubGlobal("fetch", (url: string, init: RequestInit) =>
    send(`http://127.0.0.1:${port}${url.replace("/api", "")}`, init),
  );
});
afterAll(() => {
  vi.unstubAllGlobals();
  server.closeAllConnections();
  server.close();
});

test("a reply may take long as long as it goes on, and so may what is sent", async () => {
  expect((await api("/slow", { timeout: 400 })).data).toEqual({ rev: 1111 });
  expect(await api("/upload", { method: "POST", json: "A".repeat(160_000), timeout: 100 })).toMatchObject({
    status: 200,
  });
});

test("a reply that never ends, one that breaks off, a stranger's page and a request that was stopped", async () => {
  await expect(api("/silent", { timeout: 100 })).rejects.toThrow("Server neodpověděl včas.");
  await expect(api("/broken")).rejects.toThrow("Bez připojení k internetu nebo k serveru.");
  await expect(api("/text")).rejects.toThrow("Místo serveru odpověděla jiná stránka");
  await expect(api("/login"), "only the server may say that it doesn't know the account").rejects.toThrow(
    "Místo serveru odpověděla jiná stránka",
  );
  await expect(ask("/empty", { expects: "id" }, String), "a model or a report that nobody has stored").rejects.toThrow(
    "Místo serveru odpověděla jiná stránka",
  );
  const stopping = new AbortController();
  const stopped = api("/silent", { signal: stopping.signal });
  stopping.abort(new Error("stopped"));
  await expect(stopped).rejects.toThrow("stopped");
});
