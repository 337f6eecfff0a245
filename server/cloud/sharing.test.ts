import { randomBytes } from "node:crypto";
import { expect, test, vi } from "vitest";
import { describeOnEachEngine } from "./trial-engines.ts";
import { newToken, recordId } from "./trial-machine.ts";

vi.setConfig({ testTimeout: 180_000, hookTimeout: 180_000 });

const blob = (text: string) => Buffer.from(text).toString("base64");

describeOnEachEngine("links and reports", (trial) => {
  const { call, machine, account } = trial;

  test("a shared project can be fetched by whoever knows its link, until it expires or its account goes", async () => {
    const { token } = await account();
    const share = (by: string, what: unknown = blob("sealed")) => call("POST", "/share", by, { blob: what });
    const { status, data } = await share(token);
    expect([status, data]).toEqual([201, { id: expect.stringMatching(/^[\w-]{22}$/) }]);
    expect([(await share(newToken())).status, (await share(token, "<p>")).status]).toEqual([401, 400]);
    const crammed = { blob: blob("sealed"), more: Array(100).fill([{}]) };
    expect((await call("POST", "/share", token, crammed)).status, "more values than the path needs").toBe(413);
    const read = (id: string) => call("GET", `/share/${id}`);
    expect((await read(data.id)).data).toEqual({ blob: blob("sealed") });

    const other = (await share(token)).data.id;
    await trial.database.query("UPDATE zelvorn.shares SET expires_at = now() WHERE id = $1", [other]);
    expect((await read(other)).status).toBe(404);
    await call("DELETE", "/account", token);
    expect((await read(data.id)).status).toBe(404);
  });

  test("problem reports are numbered, and who sends too many is stopped", async () => {
    const strict = await machine({ REPORTS_PER_DAY: "2" });
    const picture = "data:image/jpeg;base64,/9j/";
    const report = (text: string, image = picture) => strict("POST", "/report", "", { text, errors: [], image });
    const [first, second, third] = [
      await report("Spadlo to"),
      await report("Zase \0", "https://example.org/seen"),
      await report("A zase"),
    ];
    expect([first.status, second.status, third.status]).toEqual([201, 201, 429]);
    expect(Number(second.data.id)).toBeGreaterThan(Number(first.data.id));
    expect(await trial.database.query("SELECT image FROM zelvorn.reports ORDER BY id")).toEqual([
      { image: picture },
      { image: null },
    ]);

    const key = "0123456789abcdef";
    const moderated = await machine({ MODERATION_KEY: key, ADDRESS_HEADER: "X-Forwarded-For" });
    const long = "Dlouhý příběh ".repeat(200);
    const neighbour = { "X-Forwarded-For": "192.0.2.1" };
    const { id } = (await moderated("POST", "/report", "", { text: long, errors: [1], image: picture }, neighbour))
      .data;
    expect((await moderated("GET", "/moderation", key)).data).toMatchObject({
      reports: [{ id, text: long.slice(0, 200) }, { text: "Zase " }, { text: "Spadlo to" }],
    });
    const opened = await moderated("GET", `/moderation/${id}`, key);
    expect(opened.data).toEqual({ text: long, details: '{"errors":[1]}', image: picture });
  });

  test("what an account stores counts together, and links come back whole", async () => {
    const small = await machine({ ACCOUNT_MB: "2" });
    const { token, rev } = await account();
    const sealed = randomBytes(600_000).toString("base64");
    const share = async () => small("POST", "/share", token, { blob: sealed });
    const push = async (size: number) =>
      (await small("POST", "/records", token, { baseRev: rev, put: { [recordId("a")]: "A".repeat(size) }, del: [] }))
        .status;
    const { data } = await share();
    expect([await push(1_600_000), await push(800_000), (await share()).status]).toEqual([413, 200, 413]);
    expect((await call("GET", `/share/${data.id}`)).data).toEqual({ blob: sealed });
  });

  test("usage is stored without the address that it came from", async () => {
    const batch = (events: unknown) => ({ clientId: "0123456789abcdef", version: "2.0", platform: "android", events });
    const behindProxy = await machine({ ADDRESS_HEADER: "X-Forwarded-For" });
    const send = (events: unknown) =>
      behindProxy("POST", "/telemetry", "", batch(events), { "X-Forwarded-For": "9.8.7.6" });
    expect((await send([{ kind: "event", event: "app_open", meta: { a: 1 } }, { kind: "error" }])).status).toBe(200);
    expect((await send([null])).status).toBe(400);
    expect(await trial.database.query("SELECT client, kind, event, meta FROM zelvorn.telemetry")).toEqual([
      { client: "0123456789abcdef", kind: "event", event: "app_open", meta: '{"a":1}' },
      { client: "0123456789abcdef", kind: "error", event: "", meta: "{}" },
    ]);
    expect(await trial.database.query("SELECT 1 FROM zelvorn.attempts WHERE key LIKE '%9.8.7.6%'")).toEqual([]);
  });
});
