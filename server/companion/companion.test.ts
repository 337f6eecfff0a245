import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { type IncomingHttpHeaders, request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { RunningServer } from "../listen.ts";
import { writeTrialApp } from "../trial-app.ts";
import { serveCompanion } from "./companion.ts";

const folder = mkdtempSync(join(tmpdir(), "zelvorn-companion-"));
const backupFolder = join(folder, "backups");
let companion: RunningServer;
let own: { host: string; origin: string };

beforeAll(async () => {
  writeTrialApp(join(folder, "app"));
  const settings = { port: 0, backupFolder, backupsKept: 2 };
  companion = await serveCompanion(settings, join(folder, "app"));
  const { host, origin } = new URL(companion.address);
  own = { host, origin };
});
afterAll(async () => {
  await companion.close();
  rmSync(folder, { recursive: true });
});

/** As a browser sends it; `fetch` would not let a test choose the host. */
function send(path: string, headers: IncomingHttpHeaders, body?: string): Promise<number> {
  return new Promise((resolve, reject) => {
    const call = request(companion.address + path.slice(1), { method: body === undefined ? "GET" : "POST", headers });
    call.on("error", reject).on("response", (response) => {
      response.resume();
      resolve(response.statusCode ?? 0);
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
    expect(await send("/__quomar/backup", headers, backup("no")), JSON.stringify(headers)).toBe(status);
  expect(await send("/", { host: "rebound.example.org" })).toBe(403);
  expect(await send("/", { host: own.host })).toBe(200);
  expect(await send("/__quomar/sync-key", { ...own, ...json }, '{"key":""}')).toBe(204);
});

test("the last backups are kept, and a broken one never pushes out a good one", async () => {
  for (const mark of ["1", "2", "3"])
    expect(await send("/__quomar/backup", { ...own, ...json }, backup(mark))).toBe(204);
  expect(await send("/__quomar/backup", { ...own, ...json }, backup("4").slice(0, -3))).toBe(400);
  const cut = request(`${companion.address}__quomar/backup`, { method: "POST", headers: { ...own, ...json } });
  cut.on("error", () => {});
  await new Promise((sent) => cut.write(backup("5"), sent));
  cut.destroy();
  await expect
    .poll(() => readdirSync(backupFolder).map((file) => readFileSync(join(backupFolder, file), "utf8")))
    .toEqual([backup("2"), backup("3")]);
});
