import { createHash } from "node:crypto";
import { mkdtempSync, readdirSync, readFileSync, rmSync, type StatsFs, statSync } from "node:fs";
import { statfs } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { sampleBody } from "../../src/core/model/body-samples.ts";
import { serializeProject } from "../../src/core/model/project-document.ts";
import { hasPostgres, startTrialPostgres } from "../trial-postgres.ts";
import { type Database, openDatabase } from "./database.ts";
import { forgetExpired, renumberRestored } from "./expiry.ts";
import { type Blobs, newToken, recordId, startMachine } from "./trial-machine.ts";

vi.mock("node:fs/promises", { spy: true });
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });

const blob = (text: string) => Buffer.from(text).toString("base64");

const engines = [{ engine: "embedded PostgreSQL", open: async () => embedded() }];
if (hasPostgres) engines.push({ engine: "existing PostgreSQL", open: existing });
else console.warn("No initdb and pg_ctl on this machine: the tests against an existing PostgreSQL are skipped.");

describe.each(engines)("cloud API on an $engine", ({ open }) => {
  let database: Database;
  const closing: (() => unknown)[] = [];

  async function machine(env?: Record<string, string>) {
    const { call, close } = await startMachine(database, env);
    closing.unshift(close);
    return call;
  }
  let call: Awaited<ReturnType<typeof machine>>;

  beforeAll(async () => {
    const { choice, remove } = await open();
    database = await openDatabase(choice);
    closing.push(() => database.close(), remove);
    call = await machine();
  });
  afterAll(async () => {
    for (const close of closing) await close();
  });

  async function account(): Promise<{ token: string; rev: number }> {
    const token = newToken();
    await call("POST", "/link", "", { token });
    return { token, rev: (await call("GET", "/records?since=0", token)).data.rev };
  }
  const push = (token: string, baseRev: number, put: Blobs, del: string[] = []) =>
    call("POST", "/records", token, { baseRev, put, del });
  const fetchSince = (token: string, since: number) => call("GET", `/records?since=${since}`, token);

  test("a space exists only once it has been used", async () => {
    const token = newToken();
    const link = async () => (await call("POST", "/link", "", { token })).status;
    expect([await link(), await link()]).toEqual([201, 201]);
    expect((await fetchSince(token, 0)).status).toBe(200);
    expect(await link()).toBe(409);
  });

  test("changes reach the other devices, deletions included, and only what is new", async () => {
    const { token, rev } = await account();
    const [a, b, c] = [recordId("a"), recordId("b"), recordId("c")];
    const first = await push(token, rev, { [a]: blob("1"), [b]: blob("2") });
    const second = await push(token, first.data.rev, { [c]: blob("3") }, [a]);
    expect((await fetchSince(token, first.data.rev)).data).toEqual({
      rev: second.data.rev,
      full: false,
      changes: { [a]: null, [c]: blob("3") },
    });
    expect((await fetchSince(token, 0)).data).toMatchObject({
      full: true,
      changes: { [b]: blob("2"), [c]: blob("3") },
    });
    expect((await fetchSince(token, second.data.rev)).data.changes).toEqual({});
  });

  test("eight devices that push at once lose nothing", async () => {
    const { token } = await account();
    const machines = [call, await machine()];
    await Promise.all(
      Array.from({ length: 8 }, async (_, device) => {
        const send = machines[device % 2]!;
        for (let part = 0; part < 3; ) {
          const { rev } = (await send("GET", "/records?since=0", token)).data;
          const put = {
            [recordId(`${device}/${part}`)]: blob(`${device}/${part}`),
            [recordId("all")]: blob(`${device}`),
          };
          const { status } = await send("POST", "/records", token, { baseRev: rev, put, del: [] });
          expect([200, 409]).toContain(status);
          if (status === 200) part += 1;
        }
      }),
    );
    expect(Object.keys((await fetchSince(token, 0)).data.changes)).toHaveLength(25);
  });

  test("a batch that is refused writes nothing", async () => {
    const { token, rev } = await account();
    const good = { [recordId("good")]: blob("x") };
    const cases: [status: number, body: unknown][] = [
      [409, { baseRev: rev - 1, put: good, del: [] }],
      [400, { baseRev: rev, put: { ...good, "../short": blob("x") }, del: [] }],
      [400, { baseRev: rev, put: { ...good, [recordId("bad")]: '","x":"' }, del: [] }],
      [400, { baseRev: rev, put: good }],
      [400, [rev]],
      [413, { baseRev: rev, put: { [recordId("huge")]: "A".repeat(64_000_000) }, del: [] }],
    ];
    for (const [status, body] of cases) expect((await call("POST", "/records", token, body)).status).toBe(status);
    expect((await fetchSince(token, 0)).data).toEqual({ rev, full: true, changes: {} });
  });

  test("the largest record goes through, and comes back among many pieces", async () => {
    const { token, rev } = await account();
    const big = "A".repeat(60_000_000);
    const many = Object.fromEntries(
      Array.from({ length: 9 }, (_, n) => [recordId(`${n}`), "B".repeat(900_000 + n * 4)]),
    );
    const first = await push(token, rev, { [recordId("big")]: big });
    await push(token, first.data.rev, many);
    const { changes } = (await fetchSince(token, 0)).data;
    expect(Object.keys(changes)).toHaveLength(10);
    expect(changes[recordId("big")] === big).toBe(true);
    expect(changes[recordId("8")]).toHaveLength(900_032);
  });

  test("an account that is full refuses more", async () => {
    const { token, rev } = await account();
    const small = await machine({ ACCOUNT_MB: "1" });
    const put = (name: string) => ({ [recordId(name)]: "A".repeat(600_000) });
    const first = await small("POST", "/records", token, { baseRev: rev, put: put("1"), del: [] });
    const second = await small("POST", "/records", token, { baseRev: first.data.rev, put: put("2"), del: [] });
    expect([first.status, second.status]).toEqual([200, 413]);
    expect((await fetchSince(token, 0)).data.rev).toBe(first.data.rev);
  });

  test("a device from another history must link again instead of deleting its data", async () => {
    const { token, rev } = await account();
    const { data } = await push(token, rev, { [recordId("a")]: blob("1") });
    expect((await fetchSince(token, data.rev + 1)).status, "a server restored from a backup").toBe(401);

    expect((await call("DELETE", "/account", token)).status).toBe(200);
    expect((await fetchSince(token, 0)).status).toBe(401);
    await call("POST", "/link", "", { token });
    expect((await fetchSince(token, data.rev)).status, "an account made anew").toBe(401);
    expect((await fetchSince(token, 0)).data.changes).toEqual({});
  });

  test("after a restored backup old revisions stay unknown, however much is written", async () => {
    const { token, rev } = await account();
    const { data } = await push(token, rev, { [recordId("a")]: blob("1") });
    await renumberRestored(database, Date.now());
    const renumbered = (await fetchSince(token, 0)).data;
    expect(renumbered.changes).toEqual({ [recordId("a")]: blob("1") });
    await push(token, renumbered.rev, { [recordId("b")]: blob("2") });
    expect((await fetchSince(token, data.rev)).status).toBe(401);
    expect((await fetchSince(token, renumbered.rev)).data.changes).toEqual({ [recordId("b")]: blob("2") });
  });

  test("who missed a forgotten deletion gets everything", async () => {
    const { token, rev } = await account();
    const [a, b] = [recordId("a"), recordId("b")];
    const first = await push(token, rev, { [a]: blob("1"), [b]: blob("2") });
    const second = await push(token, first.data.rev, {}, [a]);
    await database.query("UPDATE zelvorn.records SET changed_at = now() - interval '3 days' WHERE blob IS NULL");
    await forgetExpired(database, 2);
    expect((await fetchSince(token, first.data.rev)).data).toMatchObject({ full: true, changes: { [b]: blob("2") } });
    expect((await fetchSince(token, second.data.rev)).data).toMatchObject({ full: false, changes: {} });
  });

  test("spaces that nobody used go after a day", async () => {
    const [unused, used] = [newToken(), newToken()];
    for (const token of [unused, used]) await call("POST", "/link", "", { token });
    await fetchSince(used, 0);
    await database.query("UPDATE zelvorn.accounts SET created_at = now() - interval '25 hours'");
    await forgetExpired(database, 365);
    expect([(await fetchSince(unused, 0)).status, (await fetchSince(used, 0)).status]).toEqual([401, 200]);
  });

  test("pairing: the first answer wins, can be read again, and expires", async () => {
    const { token } = await account();
    const { status, data } = await call("POST", "/pair", "", {});
    expect([status, data]).toEqual([201, { id: expect.stringMatching(/^[\w-]{22}$/), expiresIn: 300 }]);
    const path = `/pair/${data.id}`;
    expect((await call("GET", path)).status).toBe(202);
    const answer = { pk: "first", blob: "sealed" };
    expect((await call("POST", path, newToken(), answer)).status).toBe(401);
    expect((await call("POST", path, token, answer)).status).toBe(200);
    expect((await call("POST", path, token, { pk: "second", blob: "" })).status).toBe(409);
    for (let poll = 0; poll < 2; poll++) expect(await call("GET", path)).toMatchObject({ status: 200, data: answer });
    await database.query("UPDATE zelvorn.pairings SET expires_at = now()");
    expect([(await call("GET", path)).status, (await call("POST", path, token, answer)).status]).toEqual([404, 404]);
  });

  test("a shared project can be fetched by whoever knows its link, until it expires or its account goes", async () => {
    const { token } = await account();
    const share = (by: string, what: unknown = blob("sealed")) => call("POST", "/share", by, { blob: what });
    const { status, data } = await share(token);
    expect([status, data]).toEqual([201, { id: expect.stringMatching(/^[\w-]{22}$/) }]);
    expect([(await share(newToken())).status, (await share(token, "<p>")).status]).toEqual([401, 400]);
    const read = (id: string) => call("GET", `/share/${id}`);
    expect((await read(data.id)).data).toEqual({ blob: blob("sealed") });

    const other = (await share(token)).data.id;
    await database.query("UPDATE zelvorn.shares SET expires_at = now() WHERE id = $1", [other]);
    expect((await read(other)).status).toBe(404);
    await call("DELETE", "/account", token);
    expect((await read(data.id)).status).toBe(404);
  });

  test("problem reports are numbered, and who sends too many is stopped", async () => {
    const strict = await machine({ REPORTS_PER_DAY: "2" });
    const report = (text: string) => strict("POST", "/report", "", { text, errors: [], image: null });
    const [first, second, third] = [await report("Spadlo to"), await report("Zase \0"), await report("A zase")];
    expect([first.status, second.status, third.status]).toEqual([201, 201, 429]);
    expect(Number(second.data.id)).toBeGreaterThan(Number(first.data.id));
  });

  test("usage is stored without the address that it came from", async () => {
    const batch = (events: unknown) => ({ clientId: "0123456789abcdef", version: "2.0", platform: "android", events });
    const behindProxy = await machine({ ADDRESS_HEADER: "X-Forwarded-For" });
    const send = (events: unknown) =>
      behindProxy("POST", "/telemetry", "", batch(events), { "X-Forwarded-For": "9.8.7.6" });
    expect((await send([{ kind: "event", event: "app_open", meta: { a: 1 } }, { kind: "error" }])).status).toBe(200);
    expect((await send([null])).status).toBe(400);
    expect(await database.query("SELECT client, kind, event, meta FROM zelvorn.telemetry")).toEqual([
      { client: "0123456789abcdef", kind: "event", event: "app_open", meta: '{"a":1}' },
      { client: "0123456789abcdef", kind: "error", event: "", meta: "{}" },
    ]);
    expect(await database.query("SELECT 1 FROM zelvorn.attempts WHERE key LIKE '%9.8.7.6%'")).toEqual([]);
  });

  describe("the gallery", () => {
    const project = serializeProject({ name: "Háček", document: { bodies: [sampleBody()], photoDraft: null } });
    const hook = {
      title: "Háček na dveře",
      description: "Drží kabát.",
      tags: ["domácnost", "háček"],
      license: "CC0-1.0",
      author: "Jana",
      project,
      thumb: "data:image/jpeg;base64,/9j/4AAQ",
    };
    const publish = (token: string, change: object = {}, send = call) =>
      send("POST", "/gallery", token, { ...hook, ...change });
    const search = async (query: string) =>
      (await call("GET", `/gallery?${query}`)).data.items.map(({ title }) => title);
    const mine = async (token: string) => (await call("GET", "/gallery/mine", token)).data.items;

    test("a model is found by its words, fetched with its project, and liked once by each account", async () => {
      const { token } = await account();
      expect(await publish(token)).toMatchObject({ status: 201, data: { status: "public" } });
      await publish(token, { title: "Krabička", tags: [] });
      expect(await search("q=DVERE+hacek&sort=popular&page=0")).toEqual([hook.title]);
      expect(await search("q=100%25")).toEqual([]);
      expect(await search("q=kabat&sort=likes")).toEqual(expect.arrayContaining([hook.title, "Krabička"]));

      const [box, path] = (await mine(token)).map(({ id }) => `/gallery/${id}`) as [string, string];
      const likes = async (by: string) => (await call("POST", `${path}/like`, by, {})).data;
      const { token: other } = await account();
      expect([await likes(token), await likes(other), await likes(token)]).toEqual([
        { liked: true, likes: 1 },
        { liked: true, likes: 2 },
        { liked: false, likes: 1 },
      ]);
      await call("GET", path);
      const { data } = await call("GET", path);
      expect(data).toMatchObject({ ...hook, thumb: `/api${path}/thumb`, parts: 1, likes: 1, downloads: 1, project });
      expect(Object.keys(data)).not.toContain("account");

      expect((await call("DELETE", path, other)).status, "somebody else's model").toBe(404);
      expect((await call("DELETE", path, token)).status).toBe(200);
      expect((await call("GET", path)).status).toBe(404);
      await call("DELETE", "/account", token);
      expect((await call("GET", box)).status, "its account is gone").toBe(404);
    });

    test("what is no model, or names nothing, is refused", async () => {
      const { token } = await account();
      const wrong = [
        { title: "  ab " },
        { tags: "háček" },
        { license: "mine" },
        { project: "{}" },
        { thumb: "data:image/svg+xml,<svg/>" },
        { thumb: "data:image/jpeg;base64,PHN2Zy8+" },
      ];
      for (const change of wrong) expect((await publish(token, change)).status, JSON.stringify(change)).toBe(400);
      expect((await publish(newToken())).status).toBe(401);
      expect(await mine(token)).toEqual([]);
    });

    test("with a moderator a model waits, seen by its author alone, and complaints hide it again", async () => {
      const key = "0123456789abcdef";
      const moderated = await machine({ MODERATION_KEY: key, ADDRESS_HEADER: "X-Forwarded-For" });
      const { token } = await account();
      const { token: stranger } = await account();
      const title = "Stojánek";
      expect((await publish(token, { title }, moderated)).data).toEqual({ status: "pending" });
      const id = (await mine(token))[0]?.id;
      const path = `/gallery/${id}`;
      const statuses = async () => {
        const asked = [token, stranger, key].map((by) => moderated("GET", path, by));
        return (await Promise.all(asked)).map(({ status }) => status);
      };
      expect([await search("q=stojanek"), await statuses()]).toEqual([[], [200, 404, 200]]);

      const decide = (by: string, status: string) => moderated("POST", `/moderation/${id}`, by, { status });
      expect((await decide(token, "public")).status).toBe(401);
      await decide(key, "public");
      expect(await search("q=stojanek")).toEqual([title]);

      const complain = (address: string) => moderated("POST", `${path}/report`, "", {}, { "X-Forwarded-For": address });
      for (const address of ["1.1.1.1", "1.1.1.1", "1.1.1.1", "2.2.2.2"]) await complain(address);
      expect(await search("q=stojanek"), "one household counts once").toEqual([title]);
      await complain("3.3.3.3");
      expect(await search("q=stojanek")).toEqual([]);
      expect((await moderated("GET", "/moderation", key)).data).toMatchObject({ models: [{ id, status: "hidden" }] });
      expect((await call("GET", "/moderation", "")).status, "a server without a key").toBe(401);
    });
  });

  test("passwords cannot be tried out, neither by linking nor by reading", async () => {
    const { token } = await account();
    const strict = await machine({ LOGINS_PER_MINUTE: "9", LOGINS_PER_DAY: "3", ADDRESS_HEADER: "X-Forwarded-For" });
    const from = (address: string) => ({ "X-Forwarded-For": `1.1.1.1, ${address}` });
    const link = async (address: string) =>
      (await strict("POST", "/link", "", { token: newToken() }, from(address))).status;
    const read = async (address: string, which = newToken()) =>
      (await strict("GET", "/records?since=0", which, undefined, from(address))).status;

    expect([await link("2.2.2.2"), await link("2.2.2.2"), await link("2.2.2.2"), await link("2.2.2.2")]).toEqual([
      201, 201, 201, 429,
    ]);
    expect(await link("3.3.3.3")).toBe(201);

    const forgotten = newToken();
    for (let time = 0; time < 5; time++) expect(await read("2001:db8:1:2::1", forgotten)).toBe(401);
    expect([await read("2001:db8:1:2::2"), await read("2001:db8:1:2:9::3")]).toEqual([401, 401]);
    expect(await read("2001:db8:1:2::4", token), "the right one too").toBe(429);
    expect(await read("2001:db8:1:3::4", token)).toBe(200);
  });

  test("only the listed origins may call from a page", async () => {
    const allowed = async (origin: string) =>
      (await call("GET", "/records", newToken(), undefined, { Origin: origin })).headers.get(
        "access-control-allow-origin",
      );
    expect(await allowed("http://127.0.0.1:18790")).toBe("http://127.0.0.1:18790");
    expect(await allowed("http://example.org")).toBeNull();
  });
});

test("the files and the words of the server hold no token", async () => {
  const said: unknown[] = [];
  for (const way of ["log", "error"] as const)
    vi.spyOn(console, way).mockImplementation((...words) => said.push(words));
  const { choice, remove } = embedded();
  const database = await openDatabase(choice);
  const { call, close } = await startMachine(database);
  const token = newToken();
  await call("POST", "/link", token, { token });
  const { rev } = (await call("GET", "/records?since=0", token)).data;
  await call("POST", "/records", token, { baseRev: rev, put: { [recordId("a")]: blob("sealed") }, del: [] });
  await call("POST", "/records", token, { baseRev: "wrong" });
  await close();
  await database.close();

  const files = readdirSync(choice.dataFolder, { recursive: true, encoding: "utf8" })
    .map((file) => join(choice.dataFolder, file))
    .filter((file) => statSync(file).isFile())
    .map((file) => readFileSync(file));
  const holds = (text: string) => files.some((file) => file.includes(text));
  expect(holds(createHash("sha256").update(token).digest("hex"))).toBe(true);
  expect(holds(token)).toBe(false);
  expect(JSON.stringify(said)).not.toContain(token);
  remove();
});

test.runIf(hasPostgres)(
  "machines may start at once, and a connection may break, without ending the server",
  async () => {
    const { choice, remove } = await existing();
    const [database, other] = await Promise.all([openDatabase(choice), openDatabase(choice)]);
    const broken = database.transaction(async ({ query }) => {
      const [self] = await query<{ pid: number }>("SELECT pg_backend_pid() AS pid");
      await other.query("SELECT pg_terminate_backend($1)", [self?.pid]);
      await new Promise((resolve) => setTimeout(resolve, 200));
      await query("SELECT 1");
    });
    await expect(broken).rejects.toThrow("connection");
    expect(await database.query("SELECT 1 AS one")).toEqual([{ one: 1 }]);
    await Promise.all([database.close(), other.close()]);
    remove();
  },
);

test("a full disk refuses writing and goes on reading", async () => {
  const { choice, remove } = embedded();
  const database = await openDatabase(choice);
  const { call, close } = await startMachine(database);
  const token = newToken();
  await call("POST", "/link", "", { token });
  const { rev } = (await call("GET", "/records?since=0", token)).data;
  const push = () => call("POST", "/records", token, { baseRev: rev, put: { [recordId("a")]: blob("1") }, del: [] });
  const { bsize } = await statfs(choice.dataFolder);
  vi.mocked(statfs).mockResolvedValue({ bsize, bavail: 10 } as StatsFs);
  vi.spyOn(console, "error").mockImplementation(() => {});
  expect((await push()).status).toBe(507);
  expect((await call("GET", "/records?since=0", token)).data).toEqual({ rev, full: true, changes: {} });
  vi.mocked(statfs).mockReset();
  expect((await push()).status).toBe(200);
  await close();
  await database.close();
  remove();
});

function embedded() {
  const dataFolder = mkdtempSync(join(tmpdir(), "zelvorn-cloud-"));
  const choice = { dataFolder, databaseUrl: "", databaseConnections: 1 };
  return { choice, remove: () => rmSync(dataFolder, { recursive: true, force: true }) };
}

async function existing() {
  const { url, stop } = await startTrialPostgres();
  return { choice: { dataFolder: "", databaseUrl: url, databaseConnections: 5 }, remove: stop };
}
