/*
 * Drives the cloud API as devices would and checks what they get back: records pushed and fetched
 * by revision, accounts made and deleted, pairing, limits on guessing, and behaviour around
 * backups, migrations and full disks. The first block repeats its tests on each engine, mostly
 * with requests through a trial machine, and reaches into the tables by SQL where time has to pass
 * or a size has to change. The tests after it open their own database, because they look at its
 * files, break its connections, start from old tables or fake the free disk space. Revisions tie
 * the steps together: a push names the one it builds on, and its answer gives the next.
 */
import { createHash } from "node:crypto";
import { fsyncSync, readdirSync, readFileSync, type StatsFs, statSync } from "node:fs";
import { statfs } from "node:fs/promises";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { readSettings } from "../settings.ts";
import { hasPostgres } from "../trial-postgres.ts";
import { cloudApi } from "./api.ts";
import { openDatabase } from "./database.ts";
import { embeddedDatabase } from "./embedded-database.ts";
import { forgetExpired } from "./expiry.ts";
import { migrate, STEPS } from "./migrations.ts";
import { backUp } from "./trial-backup.ts";
import { describeOnEachEngine, embedded, existing } from "./trial-engines.ts";
import { type Blobs, newToken, recordId, startMachine } from "./trial-machine.ts";

// With spy the real functions keep working, but their calls are recorded and single ones can be
// replaced. The disk test at the end needs both: it fakes the free space that statfs reports and
// asks whether fsyncSync was called.
vi.mock("node:fs", { spy: true });
vi.mock("node:fs/promises", { spy: true });
vi.setConfig({ testTimeout: 180_000, hookTimeout: 180_000 });

/**
 * Blobs have to be base64; the server answers 400 to other text, as the refused batches below
 * show.
 */
const blob = (text: string) => Buffer.from(text).toString("base64");

// These tests can't run side by side: several of their UPDATEs have no condition on the account
// and so change every one in the database, and one test replaces Date.now for the whole process.
describeOnEachEngine("cloud API", (trial) => {
  const { call, machine, account } = trial;
  // Here baseRev is the newest revision the device knows. If the account has moved on since, the
  // push gets 409 and the device has to fetch first.
  const push = (token: string, baseRev: number, put: Blobs, del: string[] = []) =>
    call("POST", "/records", token, { baseRev, put, del });
  const fetchSince = (token: string, since: number) => call("GET", `/records?since=${since}`, token);

  test("a space exists only once it has been used", async () => {
    const token = newToken();
    const link = async () => (await call("POST", "/link", "", { token })).status;
    // Linking the same token again gives 201 as long as nobody has used the space. The fetch below
    // is that first use, after which the same call gives 409.
    expect([await link(), await link()]).toEqual([201, 201]);
    expect((await fetchSince(token, 0)).status).toBe(200);
    expect(await link()).toBe(409);
  });

  test("changes reach the other devices, deletions included, and only what is new", async () => {
    const { token, rev } = await account();
    const [a, b, c] = [recordId("a"), recordId("b"), recordId("c")];
    const first = await push(token, rev, { [a]: blob("1"), [b]: blob("2") });
    const second = await push(token, first.data.rev, { [c]: blob("3") }, [a]);
    // A device that already has the first push hears only of the second: the deleted record comes
    // as null, so that the device can drop its own copy, and b isn't repeated.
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
    // Two machines over one database, so that the order of the pushes has to be kept by the
    // database and not by the memory of one process.
    const machines = [call, await machine()];
    await Promise.all(
      Array.from({ length: 8 }, async (_, device) => {
        const send = machines[device % 2]!;
        // The loop counts on only after a 200. After a 409 the device reads the new revision and
        // sends the same part again, as a real one would.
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
    // Eight devices with three parts each make 24 records, and the one they all overwrite makes
    // 25. A push that was accepted but lost would leave fewer.
    expect(Object.keys((await fetchSince(token, 0)).data.changes)).toHaveLength(25);
  });

  test("a batch that is refused writes nothing", async () => {
    const { token, rev } = await account();
    const good = { [recordId("good")]: blob("x") };
    // Wherever the revision is not itself the mistake it is the current one, so that the status
    // comes from the fault meant: a stale revision, a malformed id, a blob that isn't base64, a
    // missing del, a body that is a list, too large a record, too many bytes of deletions. Most
    // carry a good record as well, which must not slip in before the bad part is noticed.
    const cases: [status: number, body: unknown][] = [
      [409, { baseRev: rev - 1, put: good, del: [] }],
      [400, { baseRev: rev, put: { ...good, "../short": blob("x") }, del: [] }],
      [400, { baseRev: rev, put: { ...good, [recordId("bad")]: '","x":"' }, del: [] }],
      [400, { baseRev: rev, put: good }],
      [400, [rev]],
      [413, { baseRev: rev, put: { [recordId("huge")]: "A".repeat(64_000_000) }, del: [] }],
      [413, { baseRev: rev, put: good, del: Array(50_000).fill(recordId("a")) }],
    ];
    for (const [status, body] of cases) expect((await call("POST", "/records", token, body)).status).toBe(status);
    // The revision has to be unchanged too; a refused batch that used one up would send the other
    // devices fetching for nothing.
    expect((await fetchSince(token, 0)).data).toEqual({ rev, full: true, changes: {} });
  });

  test("the largest record goes through, and comes back among many pieces", async () => {
    const { token, rev } = await account();
    const big = "A".repeat(60_000_000);
    // The lengths differ, so that a mix-up among the pieces would show, and they stay multiples of
    // four, as base64 needs: the last is 900,000 + 8 * 4 = 900,032.
    const many = Object.fromEntries(
      Array.from({ length: 9 }, (_, n) => [recordId(`${n}`), "B".repeat(900_000 + n * 4)]),
    );
    const first = await push(token, rev, { [recordId("big")]: big });
    await push(token, first.data.rev, many);
    const { changes } = (await fetchSince(token, 0)).data;
    expect(Object.keys(changes)).toHaveLength(10);
    // Compared outside expect, so that a failure reports false and not two texts of sixty million
    // characters.
    expect(changes[recordId("big")] === big).toBe(true);
    expect(changes[recordId("8")]).toHaveLength(900_032);
  });

  test("an account that is full refuses more, and takes it once something has been deleted", async () => {
    const { token, rev: start } = await account();
    const small = await machine({ ACCOUNT_MB: "1" });
    // Either record fits into the limit of 1 MB alone, but the two together come to 1.2 million
    // characters and don't.
    const [first, second] = ["1", "2"].map((name) => ({ [recordId(name)]: "A".repeat(600_000) }));
    let rev = start;
    const send = async (put: Blobs = {}, del: string[] = []) => {
      const { status, data } = await small("POST", "/records", token, { baseRev: rev, put, del });
      // A refusal may bring no revision; then the old one stays valid for the next call.
      rev = data.rev ?? rev;
      return status;
    };
    // Deleting ids that were never stored must leave no traces, or a device could fill the tables
    // with deletions that count as nothing.
    const deletions = Array.from({ length: 5000 }, (_, n) => recordId(`never there ${n}`));
    expect(await send({}, deletions)).toBe(200);
    expect((await fetchSince(token, start)).data.changes, "what was never there needs no deletion").toEqual({});
    expect([await send(first), await send(second)]).toEqual([200, 413]);
    expect((await fetchSince(token, 0)).data).toMatchObject({ rev, changes: first });

    // Raises only the counted size, by 9 MB, which puts the account far over its limit without
    // storing anything. A deletion still has to pass, or nobody over the limit could ever get
    // below it.
    await trial.database.query("UPDATE zelvorn.accounts SET bytes = bytes + 9000000");
    expect(await send({}, [recordId("1")]), "over the limit, as after it was lowered").toBe(200);
    await trial.database.query("UPDATE zelvorn.accounts SET bytes = bytes - 9000000");
    // The first record is gone by now, so the second finds room, and it is the first that no
    // longer fits.
    expect([await send(second), await send(first)]).toEqual([200, 413]);
  });

  test("thousands of small records come back whole", async () => {
    const { token, rev } = await account();
    const names = Array.from({ length: 20_001 }, (_, n) => recordId(`small ${n}`));
    const first = await push(token, rev, Object.fromEntries(names.map((name) => [name, "AAAA"])));
    // Deletes all but the first record. The slice has to be taken before the check below, because
    // names.sort() reorders the list in place.
    const second = await push(token, first.data.rev, {}, names.slice(1));
    // From the start a device gets 20,001 entries, the deletions among them; from the first push
    // on, the 20,000 deletions. From 0 only the one surviving record comes, since a device without
    // data has nothing to delete.
    expect(Object.keys((await fetchSince(token, rev)).data.changes).sort()).toEqual(names.sort());
    expect(Object.keys((await fetchSince(token, first.data.rev)).data.changes)).toHaveLength(20_000);
    expect(Object.keys((await fetchSince(token, 0)).data.changes)).toHaveLength(1);
    expect(second.status).toBe(200);
  });

  test("an account comes in parts, each as a push has left it", async () => {
    const { token, rev } = await account();
    const [a, b, c] = ["a", "b", "c"].map(recordId) as [string, string, string];
    const { data: first } = await push(token, rev, { [a]: blob("1"), [b]: blob("2") });
    const { data: second } = await push(token, first.rev, { [c]: blob("3") });
    const part = async (question: string) => (await call("GET", `/records?most=1&since=${question}`, token)).data;
    // Although most=1 asks for a single record, both come, because a push is never split: half of
    // it would be a state that no device has left. That newest is ahead of rev tells the device to
    // ask for more.
    expect(await part("0")).toMatchObject({
      rev: first.rev,
      newest: second.rev,
      changes: { [a]: blob("1"), [b]: blob("2") },
    });
    const last = { rev: second.rev, full: false, changes: { [c]: blob("3") } };
    // The device sends back as begun the newest revision it was told at the first part. The last
    // part no longer has a newest. If begun lies beyond what the server knows, the database was
    // restored between the parts, and they don't belong together.
    expect(await part(`${first.rev}&begun=${second.rev}`)).toEqual(last);
    expect(await part(`${first.rev}&begun=${second.rev + 1}`), "restored in between").toMatchObject({ restored: true });
  });

  test("a device from another history must link again instead of deleting its data", async () => {
    const { token, rev } = await account();
    const { data } = await push(token, rev, { [recordId("a")]: blob("1") });
    // One above the newest revision is a number this database has never given out. An empty answer
    // would look like being up to date, so the device gets 401.
    expect((await fetchSince(token, data.rev + 1)).status, "a server restored from a backup").toBe(401);

    expect((await call("DELETE", "/account", token)).status).toBe(200);
    expect((await fetchSince(token, 0)).status).toBe(401);
    await call("POST", "/link", "", { token });
    // The token is the same but the account is a new one, and the old revision means nothing in
    // it. Only a device that starts from 0 is let in.
    expect((await fetchSince(token, data.rev)).status, "an account made anew").toBe(401);
    expect((await fetchSince(token, 0)).data.changes).toEqual({});
  });

  test("after a restored backup what was given out since stays unknown, however much is written", async () => {
    const { token, rev } = await account();
    const [a, b, c] = [recordId("a"), recordId("b"), recordId("c")];
    const { data } = await push(token, rev, { [a]: blob("1") });
    const restore = await backUp(trial.database, token);
    const lost = await push(token, data.rev, { [b]: blob("lost") });
    await restore();
    const unknown = { status: 401, data: { restored: true } };
    expect(await fetchSince(token, lost.data.rev)).toMatchObject(unknown);
    await push(token, data.rev, { [c]: blob("3") });
    // It isn't enough to refuse revisions above the newest: the push of c has moved the account
    // on, and the lost revision still has to be unknown. Otherwise its device would carry on and
    // never learn that b is gone.
    expect(await fetchSince(token, lost.data.rev)).toMatchObject(unknown);
    expect((await fetchSince(token, data.rev)).data.changes).toEqual({ [c]: blob("3") });
  });

  test("who missed a forgotten deletion gets everything", async () => {
    const { token, rev } = await account();
    const [a, b] = [recordId("a"), recordId("b")];
    const first = await push(token, rev, { [a]: blob("1"), [b]: blob("2") });
    const second = await push(token, first.data.rev, {}, [a]);
    // A deletion stays behind as a row without a blob. Making it three days old puts it past the
    // two days that forgetExpired is told to keep.
    await trial.database.query("UPDATE zelvorn.records SET changed_at = now() - interval '3 days' WHERE blob IS NULL");
    await forgetExpired(trial.database, 2);
    // This device still has a and can no longer be told of its deletion, so it gets the full state
    // to compare with. The next one had already seen the deletion and goes on with changes only.
    expect((await fetchSince(token, first.data.rev)).data).toMatchObject({ full: true, changes: { [b]: blob("2") } });
    expect((await fetchSince(token, second.data.rev)).data).toMatchObject({ full: false, changes: {} });
  });

  test("spaces that nobody used go after a day", async () => {
    const [unused, used] = [newToken(), newToken()];
    for (const token of [unused, used]) await call("POST", "/link", "", { token });
    await fetchSince(used, 0);
    // An hour more than the day that an unused space is kept. The change hits both accounts, so
    // only the one fetch above makes the difference.
    await trial.database.query("UPDATE zelvorn.accounts SET created_at = now() - interval '25 hours'");
    await forgetExpired(trial.database, 365);
    expect([(await fetchSince(unused, 0)).status, (await fetchSince(used, 0)).status]).toEqual([401, 200]);
  });

  test("pairing: the first account wins, its answer can be read again, and expires", async () => {
    const { token } = await account();
    const other = await account();
    const { status, data } = await call("POST", "/pair", "", {});
    expect([status, data]).toEqual([201, { id: expect.stringMatching(/^[\w-]{22}$/), expiresIn: 300 }]);
    const path = `/pair/${data.id}`;
    expect((await call("GET", path)).status).toBe(202);
    const answer = { pk: "first", blob: "sealed" };
    expect((await call("POST", path, newToken(), answer)).status).toBe(401);
    expect((await call("POST", path, token, answer)).status).toBe(200);
    expect((await call("POST", path, token, answer)).status, "sent again, as over a bad line").toBe(200);
    expect((await call("POST", path, other.token, { pk: "second", blob: "" })).status).toBe(409);
    // Reading doesn't use the answer up, so a device whose connection broke can simply ask again.
    for (let poll = 0; poll < 2; poll++) expect(await call("GET", path)).toMatchObject({ status: 200, data: answer });
    // One second past the 300 that the pairing lasts. The server runs in this process and sees the
    // same clock, which is why it has to be put back at the end.
    const later = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 301_000);
    expect([(await call("GET", path)).status, (await call("POST", path, token, answer)).status]).toEqual([404, 404]);
    later.mockRestore();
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
    // The same wrong token five times counts as one guess, as from a device that keeps asking with
    // an old password. With the two new tokens below that makes three, just the daily limit.
    for (let time = 0; time < 5; time++) expect(await read("2001:db8:1:2::1", forgotten)).toBe(401);
    // The fourth group is 2, 3 and again 2, yet all count together, while 100 further down counts
    // apart. An IPv6 caller is thus counted by a network wider than /64, since one household can
    // have many of those.
    expect([await read("2001:db8:1:3::2"), await read("2001:db8:1:2:9::3")]).toEqual([401, 401]);
    expect(await read("2001:db8:1:2::4", token), "the right one too").toBe(429);
    expect(await read("2001:db8:1:100::4", token)).toBe(200);

    // The count has to hold among requests that overlap: if each read it before the others had
    // written, more than three guesses would get through.
    const many = await Promise.all(Array.from({ length: 20 }, () => read("4.4.4.4")));
    expect(
      many.filter((status) => status === 401),
      "all at once",
    ).toHaveLength(3);
  });

  test("others in a network neither hold back who has proven an account, nor learn of it", async () => {
    const club = await machine({ LOGINS_PER_DAY: "3", SHARES_PER_DAY: "1", ADDRESS_HEADER: "X-Forwarded-For" });
    const ask = (device: string, method: string, path: string, token = "", address = "5.5.5.5", body?: unknown) =>
      club(method, path, token, body, { "X-Forwarded-For": address, Accept: `application/json;device=${device}` });
    const read = async (token: string, device: string, address?: string) =>
      (await ask(device, "GET", "/records?since=0", token, address)).status;
    const [member, newcomer, other] = [await account(), await account(), await account()];
    const made = newToken();
    await ask("maker", "POST", "/link", "", "5.5.5.5", { token: made });
    expect([await read(member.token, "phone"), await read(made, "maker")]).toEqual([200, 200]);
    // Moves the proof that these devices know their accounts back by a day, to show that it
    // outlasts the daily count of guesses.
    await trial.database.query(
      "UPDATE zelvorn.attempts SET ends_at = ends_at - interval '1 day' WHERE key LIKE 'answered: %'",
    );
    // Five right passwords pass although the limit is three, so only wrong ones use it up. The
    // five guesses after them then exhaust the network.
    for (let pupil = 0; pupil < 5; pupil++)
      expect(await read((await account()).token, `pc-${pupil}`), "a class that knows its passwords").toBe(200);
    for (let guess = 0; guess < 5; guess++) await read(newToken(), "guesser");
    expect([await read(member.token, "phone"), await read(member.token, "phone", "6.6.6.6")]).toEqual([200, 200]);
    expect(await read(made, "maker"), "who has made an account the day before").toBe(200);
    // A device that hasn't proven itself gets 429 even with a right token; a 200 would tell a
    // guesser that he has hit one.
    expect(await read(member.token, "guesser"), "the right token doesn't show").toBe(429);
    expect(await read(newcomer.token, "new-PC")).toBe(429);

    const { id } = (await ask("new-PC", "POST", "/pair", "", undefined, {})).data;
    await ask("home", "POST", `/pair/${id}`, newcomer.token, "7.7.7.7", { pk: "", blob: "" });
    // Both may read the answer of the pairing, but only the device that began it is let in
    // afterwards. Knowing the id alone proves nothing.
    for (const device of ["new-PC", "onlooker"]) expect((await ask(device, "GET", `/pair/${id}`)).status).toBe(200);
    expect(await read(newcomer.token, "new-PC"), "let in by a device of the account").toBe(200);
    expect(await read(newcomer.token, "onlooker"), "whoever has seen the code").toBe(429);

    const share = async (token: string) =>
      (await ask("phone", "POST", "/share", token, "8.8.8.8", { blob: "AAAA" })).status;
    // Shares are counted by account: the second of the same account is refused, while another
    // account may still share from the same address and device.
    expect([await share(other.token), await share(other.token), await share(member.token)]).toEqual([201, 429, 201]);
  });

  test("what is used up comes back little by little", async () => {
    const strict = await machine({ LOGINS_PER_DAY: "24", ADDRESS_HEADER: "X-Forwarded-For" });
    const guess = async () =>
      strict("GET", "/records?since=0", newToken(), undefined, { "X-Forwarded-For": "9.9.9.9" });
    // With 24 guesses a day one comes back every 60 minutes, which is the wait the refusal names.
    // Moving the end back by an hour therefore allows exactly one more.
    for (let time = 0; time < 24; time++) expect((await guess()).status).toBe(401);
    expect(await guess()).toMatchObject({ status: 429, data: { error: expect.stringContaining("za 60 min") } });
    await trial.database.query(
      "UPDATE zelvorn.attempts SET ends_at = ends_at - interval '1 hour' WHERE key LIKE '%9.9.9.9'",
    );
    expect([(await guess()).status, (await guess()).status]).toEqual([401, 429]);
  });

  test("once a newer server has changed the tables, an older one leaves them alone and says so", async () => {
    const { token, rev } = await account();
    // Built straight over the shared database to reach health(), which trial requests don't offer
    // here. Its close() stops the hourly tidying but leaves the database open for the others.
    const older = cloudApi(trial.database, readSettings({}));
    expect(await older.health()).toBe("ok");
    // A step this code doesn't know stands for a newer server. It has to be removed again, or
    // every later request on this database would get 503.
    await trial.database.query("INSERT INTO zelvorn.migrations VALUES (999)");
    expect(await older.health()).toMatch("older than its database");
    expect((await push(token, rev, { [recordId("a")]: blob("1") })).status).toBe(503);
    await trial.database.query("DELETE FROM zelvorn.migrations WHERE step = 999");
    // With the step gone the server works again at once, and the push refused meanwhile has left
    // nothing behind.
    expect((await fetchSince(token, rev)).data.changes).toEqual({});
    await older.close();
  });

  test("only the listed origins may call from a page", async () => {
    const allowed = async (origin: string) =>
      (await call("GET", "/records", newToken(), undefined, { Origin: origin })).headers.get(
        "access-control-allow-origin",
      );
    // The token is unknown and the request is refused, but the header is set before that, so a
    // page can read the refusal as well.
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
  // A malformed push takes the path of refusals, where a message could repeat what was sent.
  await call("POST", "/records", token, { baseRev: "wrong" });
  await close();
  // Closed before the files are read, so that what is searched is what stays on the disk.
  await database.close();

  const files = readdirSync(choice.dataFolder, { recursive: true, encoding: "utf8" })
    .map((file) => join(choice.dataFolder, file))
    .filter((file) => statSync(file).isFile())
    .map((file) => readFileSync(file));
  const holds = (text: string) => files.some((file) => file.includes(text));
  // Finding the hash proves that the search works and that the account was written; without it the
  // missing token would prove nothing.
  expect(holds(createHash("sha256").update(token).digest("hex"))).toBe(true);
  expect(holds(token)).toBe(false);
  expect(JSON.stringify(said)).not.toContain(token);
  remove();
});

test.runIf(hasPostgres)(
  "machines may start at once, and a connection may break, without ending the server",
  async () => {
    const { choice, remove } = await existing();
    // Both find the database new and want to create the tables at the same moment.
    const [database, other] = await Promise.all([openDatabase(choice), openDatabase(choice)]);
    const broken = database.transaction(async ({ query }) => {
      const [self] = await query<{ pid: number }>("SELECT pg_backend_pid() AS pid");
      await other.query("SELECT pg_terminate_backend($1)", [self?.pid]);
      // Leaves time for the break to arrive while no query is waiting for it. An error event that
      // nobody listens to would end the whole process in Node.
      await new Promise((resolve) => setTimeout(resolve, 200));
      await query("SELECT 1");
    });
    await expect(broken).rejects.toThrow("connection");
    // The same database object has to go on with another connection after one was lost.
    expect(await database.query("SELECT 1 AS one")).toEqual([{ one: 1 }]);
    await Promise.all([database.close(), other.close()]);
    remove();
  },
);

test("on an older server devices go on where they were, and models lose the e-mail addresses of their authors", async () => {
  const { choice, remove } = embedded();
  const database = await embeddedDatabase(choice.dataFolder);
  // Stops after the first four steps, so that the rows below are written into tables as an older
  // server had them, before the rest is applied.
  await migrate(database, STEPS.slice(0, 4));
  const [token, start] = [newToken(), Date.now() - 1e9];
  await database.query("INSERT INTO zelvorn.accounts VALUES ($1, $2, $3, $3, now(), now())", [
    createHash("sha256").update(token).digest("hex"),
    start + 5,
    start,
  ]);
  // One account joined with two authors gives two models. The first name is cut at the @; the
  // second has spaces around its @, is no address and stays whole. The words are checked as well,
  // or a search would still find the address.
  await database.query(
    `INSERT INTO zelvorn.gallery (id, account, status, title, author, description, tags, license, parts, words, project, thumb)
     SELECT author, token_hash, 'public', 'Háček', author, '', '', '', 1, 'hacek ' || lower(author), '', ''
     FROM zelvorn.accounts, unnest(ARRAY['Pepa.Novak@seznam.cz', 'U 2 @ Brno']) AS author`,
  );
  await migrate(database);
  expect(await database.query("SELECT author, words FROM zelvorn.gallery ORDER BY author")).toEqual([
    { author: "Pepa.Novak", words: "hacek pepa.novak" },
    { author: "U 2 @ Brno", words: "hacek u 2 @ brno" },
  ]);
  const { call, close } = await startMachine(database);
  const since = async (rev: number) => (await call("GET", `/records?since=${rev}`, token)).status;
  // The old account stood at start + 5, so every revision up to there is still accepted, even
  // those between, and start + 6 was never given out.
  expect([await since(start), await since(start + 3), await since(start + 5), await since(start + 6)]).toEqual([
    200, 200, 200, 401,
  ]);
  const { status, data } = await call("POST", "/records", token, { baseRev: start + 5, put: {}, del: [recordId("a")] });
  // The new push doesn't simply take the next number: start + 6 stays unknown even after it, as a
  // restored backup requires.
  expect([status, await since(data.rev), await since(start + 6)]).toEqual([200, 200, 401]);
  await forgetExpired(database, 0);
  expect([await since(start + 3), await since(data.rev)], "forgotten revisions are still known").toEqual([200, 200]);
  await close();
  await database.close();
  remove();
});

test("a push is answered when the disk has it; a full disk refuses it, and can still be read", async () => {
  const { choice, remove } = embedded();
  const database = await openDatabase(choice);
  const { call, close } = await startMachine(database);
  const token = newToken();
  await call("POST", "/link", "", { token });
  let { rev } = (await call("GET", "/records?since=0", token)).data;
  const push = (put: Blobs = { [recordId("a")]: blob("1") }, del: string[] = []) =>
    call("POST", "/records", token, { baseRev: rev, put, del });
  const changes = { [recordId("large")]: blob("1".repeat(200_000)) };
  ({ rev } = (await push(changes)).data);
  // The last visit lies two days back, so the fetch on the full disk below is the first in a while
  // and still has to succeed.
  await database.query("UPDATE zelvorn.accounts SET seen_at = now() - interval '2 days'");
  const { bsize } = await statfs(choice.dataFolder);
  // The free space is bavail times bsize, here ten blocks: with blocks of 4,096 bytes that is
  // 40,960 bytes. The real block size is kept, so the sums below come out in bytes on each
  // machine.
  vi.mocked(statfs).mockResolvedValue({ bsize, bavail: 10 } as StatsFs);
  vi.spyOn(console, "error").mockImplementation(() => {});
  expect((await push()).status).toBe(507);
  expect((await call("GET", "/records?since=0", token)).data).toEqual({ rev, full: true, changes });
  // With 200 MB free a new device can still fetch everything, but pushes are refused; with 500 MB
  // they pass.
  vi.mocked(statfs).mockResolvedValue({ bsize, bavail: 200e6 / bsize } as StatsFs);
  const newDevice = { Accept: "application/json;device=new" };
  expect((await call("GET", "/records?since=0", token, undefined, newDevice)).data.changes).toEqual(changes);
  expect((await push()).status).toBe(507);
  vi.mocked(statfs).mockResolvedValue({ bsize, bavail: 500e6 / bsize } as StatsFs);
  expect((await push()).status, "the first sync on a small disk").toBe(200);
  ({ rev } = (await call("GET", "/records?since=0", token)).data);
  // Only the counted size changes. A new account that already holds 250 MB may not take more of
  // the 500 MB left, but may delete.
  await database.query("UPDATE zelvorn.accounts SET bytes = 250e6");
  const more = { [recordId("b")]: blob("1") };
  expect((await push(more)).status, "no more than what is left for others").toBe(507);
  expect((await push({}, [recordId("a")])).status, "whoever makes room").toBe(200);
  ({ rev } = (await call("GET", "/records?since=0", token)).data);
  // At eight days old the account is no longer held to the share of a new one, and the push passes
  // with the same free space.
  await database.query("UPDATE zelvorn.accounts SET created_at = now() - interval '8 days'");
  expect((await push()).status).toBe(200);
  ({ rev } = (await call("GET", "/records?since=0", token)).data);
  vi.mocked(statfs).mockReset();
  // Forgets the calls so far, so that only the last push can satisfy the check. Its answer has
  // arrived by then, so the flush to the disk can't have been left for later.
  vi.mocked(fsyncSync).mockClear();
  expect((await push()).status).toBe(200);
  expect(fsyncSync).toHaveBeenCalled();
  await close();
  await database.close();
  remove();
});
