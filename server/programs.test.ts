import { type ChildProcess, spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { get } from "node:http";
import { join } from "node:path";
import { build } from "vite";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { newToken, recordId } from "./cloud/trial-machine.ts";
import { listen } from "./listen.ts";
import { writeTrialApp } from "./trial-app.ts";

vi.setConfig({ testTimeout: 180_000, hookTimeout: 180_000 });

/** Within the packages' reach, as the built programs load them. */
const cache = join(import.meta.dirname, "../node_modules/.cache");
let folder: string;
const running = new Set<ChildProcess>();

beforeAll(async () => {
  mkdirSync(cache, { recursive: true });
  folder = mkdtempSync(join(cache, "programs-"));
  writeTrialApp(join(folder, "app"));
  await build({
    configFile: join(import.meta.dirname, "vite.config.ts"),
    logLevel: "error",
    build: { outDir: join(folder, "server") },
  });
});
afterAll(() => {
  for (const program of running) program.kill("SIGKILL");
  rmSync(folder, { recursive: true, force: true });
});

const onWindows = process.platform === "win32";
/** Windows ends a program without asking it first. */
const ENDED = onWindows ? null : 0;

const { scripts } = JSON.parse(readFileSync(join(import.meta.dirname, "../package.json"), "utf8"));
/** What npm's shell runs once all is built. */
const command: string = scripts.start.split("&& ").at(-1).replace("dist/", "");

/** Starts the server and waits until it runs or has given up. */
async function start(env: Record<string, string>, shellRuns = command) {
  const options = { cwd: folder, env: { PATH: process.env.PATH, PORT: "0", DATA_DIR: join(folder, "data"), ...env } };
  // In Windows only the shell would end.
  const program = onWindows
    ? spawn(process.execPath, ["server/start.js"], options)
    : spawn(shellRuns, { ...options, shell: true });
  running.add(program);
  let said = "";
  const ended = new Promise<number | null>((resolve) => program.on("exit", resolve));
  const ready = new Promise<void>((resolve) => {
    for (const stream of [program.stdout, program.stderr])
      stream.on("data", (words) => {
        said += words;
        if (/runs at/.test(said)) resolve();
      });
  });
  await Promise.race([ready, ended]);
  return { program, ended, said: () => said, address: /http:\S+/.exec(said)?.[0] ?? "" };
}

test("bad surroundings end in one clear sentence", async () => {
  const neighbour = await listen(async () => {}, { host: "127.0.0.1", port: 0 });
  const first = await start({ DATA_DIR: join(folder, "taken") });
  const file = join(folder, "file");
  writeFileSync(file, "");
  const cases: [env: Record<string, string>, sentence: RegExp][] = [
    [{ PORT: new URL(neighbour.address).port }, /^Port \d+ is in use\. Choose another one with PORT=…\n$/],
    [{ PORT: "many" }, /^PORT must be a whole number from 0 to 65535, not "many"\.\n$/],
    [{ DATABASE_URL: "mysql://x" }, /^DATABASE_URL must begin with postgres:\/\/ or postgresql:\/\/\.\n$/],
    [{ DATABASE_URL: "postgres://127.0.0.1:1/x" }, /^The database of DATABASE_URL does not answer: .*\n$/],
    [{ CORS_ORIGINS: "https://example.org/app" }, /^CORS_ORIGINS must list origins .*\n$/],
    [{ DATA_DIR: file }, /^The data folder cannot be made: .*\n$/],
    [{ DATA_DIR: join(folder, "taken") }, /^Another server already uses the data folder .*\n$/],
  ];
  for (const [env, sentence] of cases) {
    const { ended, said } = await start(env);
    expect([await ended, said()], JSON.stringify(env)).toEqual([1, expect.stringMatching(sentence)]);
  }
  first.program.kill();
  expect(await first.ended).toBe(ENDED);
  await neighbour.close();
});

test("a server killed in the middle of a push has stored the whole batch or nothing", async () => {
  const token = newToken();
  const headers = { Authorization: `Bearer ${token}`, "Content-Type": "application/json" };
  const records = async (address: string) => (await fetch(`${address}api/records?since=0`, { headers })).json();
  let server = await start({});
  await fetch(`${server.address}api/link`, { method: "POST", headers, body: JSON.stringify({ token }) });
  let { rev } = await records(server.address);
  const batch = (mark: number) =>
    Object.fromEntries(Array.from({ length: 40 }, (_, n) => [recordId(`${n}`), `${mark}${"A".repeat(99_999)}`]));

  let acknowledged = 0;
  for (let kill = 1; kill <= 3; kill++) {
    const { address, program } = server;
    // The delay differs, so that the end meets the push in different places.
    setTimeout(() => program.kill("SIGKILL"), 100 * kill);
    for (let mark = acknowledged + 1; ; mark++) {
      const body = JSON.stringify({ baseRev: rev, put: batch(mark % 10), del: [] });
      const answer = await fetch(`${address}api/records`, { method: "POST", headers, body }).catch(() => undefined);
      if (!answer) break;
      ({ rev } = await answer.json().catch(() => ({ rev })));
      acknowledged = mark;
    }
    await server.ended;
    server = await start({});
    const found = await records(server.address);
    const marks = new Set(Object.values<string>(found.changes).map((blob) => Number(blob[0])));
    expect(marks.size).toBeLessThanOrEqual(1);
    expect([acknowledged % 10, (acknowledged + 1) % 10]).toContain([...marks][0] ?? 0);
    rev = found.rev;
    acknowledged = [...marks][0] ?? 0;
  }
  server.program.kill();
  expect(await server.ended).toBe(ENDED);
});

test.skipIf(onWindows)("what npm has started ends with it, also when nothing can be passed on", async () => {
  const { address, program } = await start({ npm_lifecycle_event: "start" }, `${command} & wait`);
  program.kill("SIGKILL");
  await expect.poll(() => fetch(address).then(Boolean, () => false), { timeout: 60_000 }).toBe(false);
});

test("files come with their type, their policy and the right memory", async () => {
  const { address, program, ended } = await start({});
  const headersOf = async (path: string) => {
    const { headers } = await fetch(address + path);
    return ["content-type", "cache-control", "content-security-policy"].map((name) => headers.get(name));
  };
  const policy = "default-src 'self'; script-src 'self' 'wasm-unsafe-eval'; frame-ancestors 'none'";
  const forever = "public, max-age=31536000, immutable";
  expect(await headersOf("")).toEqual(["text/html; charset=utf-8", "no-cache", policy]);
  expect(await headersOf("assets/worker-1a2b3c4d.mjs")).toEqual(["text/javascript", forever, policy]);
  expect(await headersOf("assets/kernel-1a2b3c4d.wasm")).toEqual(["application/wasm", forever, policy]);
  expect(await headersOf("app/"), "the address in shared links").toEqual(await headersOf(""));
  expect(await headersOf("app/assets/worker-1a2b3c4d.mjs")).toEqual(["text/javascript", forever, policy]);
  const news = await fetch(`${address}latest.json?t=1`);
  expect(news.headers.get("access-control-allow-origin"), "asked for by installed apps").toBe("*");
  expect((await fetch(`${address}healthz`)).status).toBe(200);
  program.kill();
  await ended;
});

test("a shared project's link opens, too, when a mail filter has written its # as %23", async () => {
  const { address } = await start({ DATA_DIR: join(folder, "links") });
  const links = ["%23share=AAAA.B-_C", "%23share%3dAAAA.B-_C&source=mail", "?source=mail%23share=AAAA.B-_C"];
  for (const spoilt of [...links, "%2523share%253DAAAA.B-_C"]) {
    const answer = await fetch(new URL(`/app/${spoilt}`, address), { redirect: "manual" });
    expect([answer.status, answer.headers.get("location")], spoilt).toEqual([302, "/app/#share=AAAA.B-_C"]);
  }
});

test("parts of a file, and wishes that make no sense", async () => {
  const { address, program } = await start({});
  const parts: [range: string, status: number, text: string][] = [
    ["bytes=2-4", 206, "234"],
    ["bytes=7-", 206, "789"],
    ["bytes=-2", 206, "89"],
    ["bytes=8-99", 206, "89"],
    ["bytes=5-2", 200, "0123456789"],
    ["bytes=50-", 200, "0123456789"],
  ];
  for (const [Range, status, text] of parts) {
    const response = await fetch(`${address}assets/video.mp4`, { headers: { Range } });
    expect([response.status, await response.text()], Range).toEqual([status, text]);
  }
  for (const path of ["/../server/start.js", "/%2e%2e/server/start.js", "/assets", "/missing.js"])
    expect(await statusOf(address, path), path).toBe(404);
  program.kill();
});

/** Asks for a path exactly as written; `fetch` would tidy it. */
function statusOf(address: string, path: string): Promise<number | undefined> {
  const { hostname, port } = new URL(address);
  return new Promise((resolve, reject) => {
    get({ hostname, port, path }, (response) => resolve(response.resume().statusCode)).on("error", reject);
  });
}
