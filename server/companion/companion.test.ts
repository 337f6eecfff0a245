import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { createServer, type IncomingHttpHeaders, request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { listen, type RunningServer } from "../listen.ts";
import { writeTrialApp } from "../trial-app.ts";
import { serveCompanion } from "./companion.ts";

const folder = mkdtempSync(join(tmpdir(), "zelvorn-companion-"));
const backupFolder = join(folder, "backups");
let companion: RunningServer;
let cloud: RunningServer;
let own: { host: string; origin: string };

beforeAll(async () => {
  writeTrialApp(join(folder, "app"));
  cloud = await listen(
    createServer(async (call, response) => {
      let body = "";
      for await (const chunk of call) body += chunk;
      response.writeHead(409).end(`${call.method} ${call.url} ${call.headers.authorization} ${body}`);
    }),
    { host: "127.0.0.1", port: 0 },
  );
  const settings = { port: 0, backupFolder, backupsKept: 2, cloudUrl: `${cloud.address}api` };
  companion = await serveCompanion(settings, join(folder, "app"));
  const { host, origin } = new URL(companion.address);
  own = { host, origin };
});
afterAll(async () => {
  await companion.close();
  await cloud.close();
  rmSync(folder, { recursive: true });
});

/** As a browser sends it; `fetch` would not let a test choose the host. */
function send(path: string, headers: IncomingHttpHeaders, body?: string): Promise<{ status: number; text: string }> {
  return new Promise((resolve, reject) => {
    const call = request(companion.address + path.slice(1), { method: body === undefined ? "GET" : "POST", headers });
    call.on("error", reject).on("response", async (response) => {
      let text = "";
      for await (const chunk of response) text += chunk;
      resolve({ status: response.statusCode ?? 0, text });
    });
    call.end(body);
  });
}

const backup = (mark: string) => `{"format":"trelmo-full-backup","version":1,"records":{"x:mark":"${mark}"}}`;
const json = { "content-type": "application/json" };

test("only the app's own page may store something on this computer", async () => {
  const cases: [status: number, headers: IncomingHttpHeaders][] = [
    [403, { ...own, ...json, origin: "http://example.org" }],
    [403, { host: own.host, ...json }],
    [403, { ...own, ...json, host: "rebound.example.org" }],
    [415, { ...own, "content-type": "text/plain" }],
  ];
  for (const [status, headers] of cases)
    expect((await send("/__quomar/backup", headers, backup("no"))).status, JSON.stringify(headers)).toBe(status);
  expect((await send("/", { host: "rebound.example.org" })).status).toBe(403);
  expect((await send("/", { host: own.host })).status).toBe(200);
  expect((await send("/__quomar/sync-key", { ...own, ...json }, '{"key":""}')).status).toBe(204);
});

test("the last backups are kept, and a broken one never pushes out a good one", async () => {
  for (const mark of ["1", "2", "3"])
    expect((await send("/__quomar/backup", { ...own, ...json }, backup(mark))).status).toBe(204);
  expect((await send("/__quomar/backup", { ...own, ...json }, backup("4").slice(0, -3))).status).toBe(400);
  const cut = request(`${companion.address}__quomar/backup`, { method: "POST", headers: { ...own, ...json } });
  cut.on("error", () => {});
  await new Promise((sent) => cut.write(backup("5"), sent));
  cut.destroy();
  await expect
    .poll(() => readdirSync(backupFolder).map((file) => readFileSync(join(backupFolder, file), "utf8")))
    .toEqual([backup("2"), backup("3")]);
});

test("the app reaches its account through the companion", async () => {
  const { status, text } = await send("/api/records?since=1", { ...own, ...json, authorization: "Bearer x" }, "{}");
  expect([status, text]).toEqual([409, "POST /api/records?since=1 Bearer x {}"]);
});
