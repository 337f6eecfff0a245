/*
 * Sends requests to the gallery's paths as authors, strangers and a moderator, and compares the
 * answers with what the database then holds. Nearly everything starts from one sample model, of
 * which a test changes single fields. Where a state can no longer come about by publishing, it is
 * written into the table directly. The tests that publish make accounts of their own first, and
 * those that need other settings start a further machine.
 */
import { expect, test, vi } from "vitest";
import { sampleBody } from "../../src/core/model/body-samples.ts";
import { serializeProject } from "../../src/core/model/project-document.ts";
import { STEPS } from "./migrations.ts";
import { stripModels } from "./public-models.ts";
import { describeOnEachEngine } from "./trial-engines.ts";
import { newToken } from "./trial-machine.ts";

vi.setConfig({ testTimeout: 180_000, hookTimeout: 180_000 });

describeOnEachEngine("the gallery", (trial) => {
  const { call, machine, account } = trial;
  const title = "Háček na dveře";
  const project = serializeProject({ name: title, document: { bodies: [sampleBody()], photoDraft: null } });
  const hook = {
    title,
    description: "Drží kabát.",
    tags: ["domácnost", "háček"],
    license: "CC0-1.0",
    author: "Jana",
    project,
    thumb: "data:image/jpeg;base64,/9j/4AAQ",
  };
  // `change` goes over the sample, so a test names only what differs; `send` lets the same request
  // go to another machine.
  const publish = (token: string, change: object = {}, send = call) =>
    send("POST", "/gallery", token, { ...hook, ...change });
  const search = async (query: string) => (await call("GET", `/gallery?${query}`)).data.items.map(({ title }) => title);
  const mine = async (token: string) => (await call("GET", "/gallery/mine", token)).data.items;

  test("a model is found by its words, fetched with its project, and liked once by each account", async () => {
    const { token } = await account();
    expect(await publish(token)).toMatchObject({ status: 201, data: { status: "public" } });
    // It travels in several pieces, which cut through letters.
    const bodies = Array.from({ length: 200 }, (_, n) => sampleBody({ id: `${n}`, bindings: { a: "ěž".repeat(500) } }));
    // 200 bodies with 1,000 letters of two bytes each make some 400,000 bytes. The comparison with
    // `long` below would show a letter that broke between two pieces.
    const long = serializeProject({ name: "Krabička", document: { bodies } });
    expect((await publish(token, { title: "Krabička", tags: [], project: long })).status).toBe(201);
    // Neither accents, capitals nor the order of the words may matter. The box has the same
    // description but neither word, so it must stay out.
    expect(await search("q=DVERE+hacek&sort=popular&page=0")).toEqual([hook.title]);
    expect(await search("q=100%25")).toEqual([]);
    expect(await search("q=kabat&sort=likes")).toEqual(expect.arrayContaining([hook.title, "Krabička"]));

    // The list begins with the latest model, so the box, published second, comes first.
    const [box, path] = (await mine(token)).map(({ id }) => `/gallery/${id}`) as [string, string];
    const likes = async (by: string) => (await call("POST", `${path}/like`, by, {})).data;
    const { token: other } = await account();
    // The calls run one after another. The third comes from the first account again and takes its
    // like back, so 2 becomes 1.
    expect([await likes(token), await likes(other), await likes(token)]).toEqual([
      { liked: true, likes: 1 },
      { liked: true, likes: 2 },
      { liked: false, likes: 1 },
    ]);
    await call("GET", path);
    const { data } = await call("GET", path);
    expect(data).toMatchObject({ ...hook, thumb: `/api${path}/thumb`, parts: 1, likes: 1, downloads: 1, project });
    // `toMatchObject` overlooks additional fields, so it takes a check of its own that the answer
    // doesn't name the account.
    expect(Object.keys(data)).not.toContain("account");

    expect((await call("GET", box)).data).toMatchObject({ project: long });

    // The refusal comes first: that the author can still delete the model afterwards shows that it
    // removed nothing.
    expect((await call("DELETE", path, other)).status, "somebody else's model").toBe(404);
    expect((await call("DELETE", path, token)).status).toBe(200);
    expect((await call("GET", path)).status).toBe(404);
    await call("DELETE", "/account", token);
    expect((await call("GET", box)).status, "its account is gone").toBe(404);
  });

  test("whatever an earlier version of the app sends or has sent, only the shown model stays", async () => {
    const { token } = await account();
    const notes = { intent: "copy", notes: "Novák, 800 Kč", width: 0, depth: 0, height: 0, clearance: 0.3 } as const;
    const bodies = [sampleBody(), sampleBody({ id: "b", name: "Tajný", hidden: true })];
    const sent = serializeProject({ name: "Pro Nováka", document: { bodies, photoDraft: notes } });
    await publish(token, { project: sent, author: "jana@example.org" });
    const id = (await mine(token))[0]?.id;
    // The picture is read from the table, since the answer holds only its address. `isAsSent`
    // looks for the end of the sent picture in the stored row.
    const kept = async () => {
      const { data }: { data: object } = await call("GET", `/gallery/${id}`);
      const picture = await trial.database.query("SELECT thumb FROM zelvorn.gallery WHERE id = $1", [id]);
      return { ...data, isAsSent: JSON.stringify(picture).includes("4AAQ") };
    };
    // Two bodies are sent and one is hidden, so one part stays. The notes go, and the name within
    // the document gives way to the title, which makes it equal to `project`. Of the author's mail
    // address only the part before the @ is left.
    const stripped = { project, parts: 1, isAsSent: false, author: "jana" };
    expect(await kept()).toMatchObject(stripped);

    // Publishing strips at once, so the unstripped state has to be put back by hand: the document
    // as sent, the picture as sent, and the mark removed.
    await trial.database.query(
      "UPDATE zelvorn.gallery SET project = convert_to($2, 'UTF8'), thumb = '/9j/4AAQ', is_stripped = false WHERE id = $1",
      [id, sent],
    );
    await publish(token, { title: "Rozbitý" });
    // This is no project document at all. It must not keep `stripModels` from finishing the other
    // model.
    await trial.database.query(
      "UPDATE zelvorn.gallery SET project = 'Novák', is_stripped = false WHERE title = 'Rozbitý'",
    );
    expect((await call("GET", `/gallery/${id}`)).status, "not before it is done").toBe(404);
    await stripModels(trial.database);
    expect(await kept()).toMatchObject(stripped);
    expect(await search("q=rozbity"), "what nobody can open is shown to nobody").toEqual([]);
  });

  test("the plain picture that an earlier version has stored is no longer broken", async () => {
    const { token } = await account();
    const bodies = [sampleBody(), sampleBody({ id: "b", hidden: true })];
    await publish(token, { project: serializeProject({ name: title, document: { bodies } }) });
    const id = (await mine(token))[0]?.id;
    const { query } = trial.database;
    const picture = () => query("SELECT thumb FROM zelvorn.gallery WHERE id = $1", [id]);
    const whole = await picture();
    // Takes out the 21st to the 24th character, which the step has to put back exactly.
    await query("UPDATE zelvorn.gallery SET thumb = overlay(thumb PLACING '' FROM 21 FOR 4) WHERE id = $1", [id]);
    // Only the twelfth step runs, on tables that have long had it. The index holds as long as no
    // step is put in before it.
    for (const statement of STEPS[11]!) await query(statement);
    expect(await picture()).toEqual(whole);
  });

  test("what is no model, or names nothing, is refused", async () => {
    const { token } = await account();
    // The long project holds 500,000 times 3 values and 2 more, 1,500,002 in all. Within the body
    // it is a string, though, where `hasMoreValues` counts none of them. The last picture names an
    // accepted type, so its content has to be looked at, too.
    const wrong = [
      { title: "  ab " },
      { tags: "háček" },
      { license: "mine" },
      { project: "{}" },
      { project: `[${"[{}],".repeat(500_000)}{}]` },
      { thumb: "data:image/svg+xml,<svg/>" },
      { thumb: "data:image/jpeg;base64,PHN2Zy8+" },
    ];
    // Which of the two refusals comes doesn't matter here. The message is cut because one of the
    // changes is megabytes long.
    for (const change of wrong)
      expect([400, 413], JSON.stringify(change).slice(0, 99)).toContain((await publish(token, change)).status);
    expect((await publish(newToken())).status).toBe(401);
    expect(await mine(token)).toEqual([]);
  });

  test("with a moderator a model waits, seen by its author alone, and complaints hide it again", async () => {
    const key = "0123456789abcdef";
    // Both machines share the database, so `mine` finds through the first what was published
    // through the second. The header lets each call choose its network.
    const moderated = await machine({ MODERATION_KEY: key, ADDRESS_HEADER: "X-Forwarded-For" });
    const { token } = await account();
    const { token: stranger } = await account();
    const stand = "Stojánek";
    expect((await publish(token, { title: stand }, moderated)).data).toEqual({ status: "pending" });
    const id = (await mine(token))[0]?.id;
    const path = `/gallery/${id}`;
    // In this order: the author, another account, the moderator.
    const statuses = async () => {
      const asked = [token, stranger, key].map((by) => moderated("GET", path, by));
      return (await Promise.all(asked)).map(({ status }) => status);
    };
    // Addresses in answers begin with `/api`, which `call` doesn't expect. No token goes along, as
    // when a page loads a picture.
    const picture = async (address = `/api${path}/thumb`) => (await call("GET", address.slice("/api".length))).status;
    expect([await search("q=stojanek"), await statuses()]).toEqual([[], [200, 404, 200]]);

    const decide = (by: string, status: string) => moderated("POST", `/moderation/${id}`, by, { status });
    expect((await decide(token, "public")).status).toBe(401);
    await decide(key, "public");
    expect([await search("q=stojanek"), await picture()]).toEqual([[stand], 200]);
    const found = async () => (await moderated("GET", "/moderation?q=stojanek", key)).data;
    expect(await found()).toMatchObject({ models: [{ id, status: "public", is_reported: false }] });

    const complain = (address: string) => moderated("POST", `${path}/report`, "", {}, { "X-Forwarded-For": address });
    // Four complaints come from only two networks, so the model stays public. The third network is
    // what hides it.
    for (const address of ["1.1.1.1", "1.1.1.1", "1.1.1.1", "2.2.2.2"]) await complain(address);
    expect(await search("q=stojanek"), "one household counts once").toEqual([stand]);
    await complain("3.3.3.3");
    expect(await search("q=stojanek")).toEqual([]);
    expect(await found()).toMatchObject({ models: [{ id, status: "hidden", is_reported: true }] });
    // Nobody is logged in for either picture. The address from the author's own list must
    // therefore carry by itself what opens a hidden one.
    expect([await picture(), await picture((await mine(token))[0]?.thumb)], "its picture too").toEqual([404, 200]);
    // An empty key must not pass for the one that this machine doesn't have.
    expect((await call("GET", "/moderation", "")).status, "a server without a key").toBe(401);
  });

  test("the moderator's key cannot be tried out, not even at a model", async () => {
    const key = "fedcba9876543210";
    const strict = await machine({ MODERATION_KEY: key, LOGINS_PER_DAY: "1", ADDRESS_HEADER: "X-Forwarded-For" });
    const ask = async (by: string, address: string) =>
      (await strict("GET", "/gallery/any", by, undefined, { "X-Forwarded-For": address })).status;
    // One wrong key uses up the only try of this network, so even the right one is turned away
    // afterwards.
    expect([await ask("a-wrong-key", "6.6.6.6"), await ask(key, "6.6.6.6")]).toEqual([401, 429]);
    // Here the right key comes first and gets as far as the missing model, hence 404. The wrong
    // ones after it are still held to one try.
    expect([
      await ask(key, "7.7.7.7"),
      await ask("a-wrong-key", "7.7.7.7"),
      await ask("another-one", "7.7.7.7"),
    ]).toEqual([404, 401, 429]);
    // The network has used up its tries, but this key was accepted from it before, so the
    // moderator isn't locked out by the wrong ones.
    expect(await ask(key, "7.7.7.7")).toBe(404);
  });
});
