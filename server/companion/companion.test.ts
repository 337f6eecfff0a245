import { once } from "node:events";
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type IncomingHttpHeaders, request } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { RunningServer } from "../listen.ts";
import { writeTrialApp } from "../trial-app.ts";
import { serveCompanion } from "./companion.ts";

const folder = mkdtempSync(join(tmpdir(), "zelvorn-companion-"));
const backupFolder = join(folder, "backups");
const printFolder = join(folder, "prints");
const slicer = join(folder, "slicer.mjs");
const settings = { port: 0, backupFolder, backupsKept: 2, printFolder, slicer };
let companion: RunningServer;
let own: { host: string; origin: string };

beforeAll(async () => {
  writeTrialApp(join(folder, "app"));
  companion = await serveCompanion(settings, join(folder, "app"));
  const { host, origin } = new URL(companion.address);
  own = { host, origin };
});
afterAll(async () => {
  await companion.close();
  rmSync(folder, { recursive: true });
});

/** As a browser sends it; `fetch` would not let a test choose the host. */
function ask(path: string, headers: IncomingHttpHeaders, body?: string): Promise<{ status: number; said: string }> {
  return new Promise((resolve, reject) => {
    const call = request(companion.address + path.slice(1), { method: body === undefined ? "GET" : "POST", headers });
    call.on("error", reject).on("response", async (response) => {
      // A browser reads no answer before all is sent.
      if (!call.writableFinished) await once(call, "finish");
      resolve({ status: response.statusCode ?? 0, said: await text(response) });
    });
    call.end(body);
  });
}
const send = async (...call: Parameters<typeof ask>): Promise<number> => (await ask(...call)).status;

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

test("a second companion leads to the first", async () => {
  const { port, href } = new URL(companion.address);
  await expect(serveCompanion({ ...settings, port: Number(port) }, join(folder, "app"))).rejects.toThrow(href);
});

test("the last backups and the largest are kept, and a broken one never pushes out a good one", async () => {
  // From a day on which the clock was ahead.
  mkdirSync(backupFolder);
  for (const hour of ["10", "11"]) writeFileSync(join(backupFolder, `zelvorn-2999-01-01T${hour}-00-00-000Z.json`), "");
  for (const mark of ["everything", "1", "2", "3"])
    expect(await send("/__quomar/backup", { ...own, ...json }, backup(mark))).toBe(204);
  expect(await send("/__quomar/backup", { ...own, ...json }, backup("4").slice(0, -3))).toBe(400);
  const cut = request(`${companion.address}__quomar/backup`, { method: "POST", headers: { ...own, ...json } });
  cut.on("error", () => {});
  await new Promise((sent) => cut.write(backup("5"), sent));
  cut.destroy();
  await expect
    .poll(() => readdirSync(backupFolder).map((file) => readFileSync(join(backupFolder, file), "utf8")))
    .toEqual([backup("everything"), backup("2"), backup("3")]);
});

/** Windows runs no script as a program. */
const hasScripts = process.platform !== "win32";

test.runIf(hasScripts)("a model opens in the slicer, once, from a folder of its own", async () => {
  const print = (name: string, body = "model") =>
    ask("/__quomar/print", { ...own, "content-type": "model/3mf", "x-file-name": encodeURIComponent(name) }, body);
  const path = join(printFolder, "Držák.3mf");

  // There is no slicer yet.
  expect(await print("Držák.3mf")).toEqual({ status: 502, said: expect.stringContaining(path) });

  const opened = join(folder, "opened");
  // It runs as long as the tests do.
  const script = `#!${process.execPath}
    import { appendFileSync, existsSync } from "node:fs";
    appendFileSync(${JSON.stringify(opened)}, process.argv[2]);
    setInterval(() => existsSync(${JSON.stringify(folder)}) || process.exit(), 200);`;
  writeFileSync(slicer, script, { mode: 0o755 });
  expect(await print("Držák.3mf")).toEqual({ status: 200, said: '{"opened":true}' });
  expect(JSON.parse((await print("Držák.3mf", "newer")).said)).toEqual({ opened: false, path });
  expect(readFileSync(path, "utf8")).toBe("newer");
  await expect.poll(() => existsSync(opened) && readFileSync(opened, "utf8")).toBe(path);

  // A folder in its place can't be written, as on a full disk. The sender hears it although much is still on its way.
  const unfinished = join(printFolder, "Plný.3mf.part");
  mkdirSync(unfinished);
  expect(await print("Plný.3mf", "model".repeat(10 ** 7))).toEqual({
    status: 500,
    said: expect.stringContaining("Plný.3mf"),
  });
  rmSync(unfinished, { recursive: true });

  for (const name of ["../x.3mf", "x.sh", "a/b.3mf", ".3mf", "x.3mf.exe", "%"])
    expect((await print(name)).status, name).toBe(400);
  expect(readdirSync(printFolder)).toEqual(["Držák.3mf"]);
});

test("what is stopped in the app no longer goes to the printer", async () => {
  const printer = createServer();
  await new Promise<void>((ready) => printer.listen(0, "127.0.0.1", ready));
  const url = `http://127.0.0.1:${(printer.address() as AddressInfo).port}`;
  const job = { "x-printer-kind": "octoprint", "x-printer-url": url, "x-printer-start": "1", "x-file-name": "a.gcode" };
  const call = request(`${companion.address}__quomar/printer-upload`, {
    method: "POST",
    headers: { ...own, ...job, "content-type": "text/plain" },
  });
  call.on("error", () => {});
  const ended = new Promise((resolve) => {
    printer.on("request", ({ socket }) => {
      socket.once("close", resolve);
      call.destroy();
    });
  });
  call.end("G28");
  await ended;
  await new Promise((closed) => printer.close(closed));
});

test("G-code is passed on to a printer in the network, and to nothing else", async () => {
  let answer = 201;
  let type = "application/json";
  let content = "";
  const got: { path: string | undefined; key: unknown; form: Record<string, unknown> }[] = [];
  const printer = createServer(async (request, response) => {
    const headers = { "content-type": String(request.headers["content-type"]) };
    const form = await new Response(await text(request), { headers }).formData();
    const file = form.get("file") as File;
    const fields = { ...Object.fromEntries(form), file: `${file.name}: ${await file.text()}` };
    got.push({ path: request.url, key: request.headers["x-api-key"], form: fields });
    response.writeHead(answer, { location: "/", "content-type": type }).end(content);
  });
  await new Promise<void>((ready) => printer.listen(0, "127.0.0.1", ready));
  const address = `http://127.0.0.1:${(printer.address() as AddressInfo).port}`;
  const pass = (kind: string, url: string, start: string, key = "") => {
    const job = { "x-printer-kind": kind, "x-printer-url": url, "x-printer-start": start, "x-printer-key": key };
    const file = { "content-type": "text/plain;charset=UTF-8", "x-file-name": "D%C3%ADl.gcode" };
    return ask("/__quomar/printer-upload", { ...own, ...file, ...job }, "G28");
  };

  expect((await pass("octoprint", `${address}/octo//?x`, "1", "klic")).status).toBe(204);
  expect((await pass("moonraker", address, "1")).status).toBe(204);
  expect((await pass("octoprint", address, "0")).status).toBe(204);
  const file = "Díl.gcode: G28";
  expect(got).toEqual([
    { path: "/octo/api/files/local", key: "klic", form: { file, print: "true", select: "true" } },
    { path: "/server/files/upload", key: undefined, form: { file, print: "true" } },
    { path: "/api/files/local", key: undefined, form: { file, print: "false" } },
  ]);

  for (content of ['{"done":true,"effectivePrint":false}', '{"result":{"print_started":false}}'])
    expect((await pass("octoprint", address, "1")).said, "a busy printer doesn't start").toBe('{"isWaiting":true}');
  got.splice(3);

  answer = 403;
  expect((await pass("octoprint", address, "1")).said).toContain("Tiskárna odpověděla HTTP 403.");
  answer = 302;
  expect((await pass("octoprint", address, "1")).said).toContain("Tiskárna odkazuje na jinou adresu.");
  [answer, type] = [200, "text/html; charset=utf-8"];
  expect((await pass("octoprint", address, "1")).said, "a router's page is no printer").toContain("webová stránka");
  for (const [kind, url] of [
    ["octoprint", "file:///etc"],
    ["constructor", address],
    ["", address],
  ] as const)
    expect((await pass(kind, url, "1")).status).toBe(400);
  expect(got).toHaveLength(6);
  printer.closeAllConnections();
  await new Promise((closed) => printer.close(closed));
  expect((await pass("octoprint", address, "1")).said).toContain("Tiskárna neodpovídá.");
});
