import { randomUUID } from "node:crypto";
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { deleteDB } from "idb";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { hashOf } from "../../../server/cloud/guesses.ts";
import { backUp } from "../../../server/cloud/trial-backup.ts";
import { collectLocal } from "../../../tests/local-records.ts";
import {
  fillDisk,
  rememberSettings,
  startTrialCloud,
  type TrialCloud,
  type TrialDevice,
  trialAccount,
  trialDevice,
  versionsOf,
} from "../../../tests/trial-devices.ts";
import { sampleBody } from "../../core/model/body-samples.ts";
import type { RecordChange } from "../../core/model/shared-records.ts";
import { withoutPieces, withUse } from "../../core/model/stock-rules.ts";
import type { ProjectDocument, ProjectRecord, StoredProject } from "../../core/model/types.ts";
import type { ExtraItem, SpoolRecord } from "../../core/model/workshop-records.ts";
import { applyLocal } from "../../core/store/account-records.ts";
import { withDatabase } from "../../core/store/local-db.ts";
import { putProject } from "../../core/store/project-records.ts";
import type { ProjectRepository } from "../../core/store/projects.ts";
import { BOTH, openProjectsDb, rangeUnder, transact } from "../../core/store/projects-db.ts";
import { writeSettingRecords } from "../../core/store/shared-settings.ts";
import { createRepository } from "../../core/store/stored-projects.ts";
import { generateKey } from "../account/account-key.ts";
import { getSyncKey } from "../account/account-store.ts";
import { authToken, keyMaterial, recordId } from "../account/key-material.ts";
import { api } from "../server-request.ts";
import type { SyncHooks } from "./sync-pass.ts";

let cloud: TrialCloud;
beforeAll(async () => {
  cloud = await startTrialCloud();
}, 180_000);
afterAll(() => cloud.close());

vi.setConfig({ testTimeout: 180_000 });

let phone: TrialDevice;
let pc: TrialDevice;

beforeEach(async () => {
  cloud.wire.out = cloud.wire.back = () => {};
  phone = trialDevice();
  pc = trialDevice();
  await trialAccount([phone, pc]);
});

const at = (minute: number) => new Date(Date.UTC(2030, 0, 1, 12, minute)).toISOString();

function project(id: string, name: string, minute: number): StoredProject {
  const document = { bodies: [], photoDraft: null, comments: [{ id: "c", text: name, pos: [0, 0, minute] as const }] };
  const times = { createdAt: at(0), updatedAt: at(minute) };
  return {
    id,
    name,
    parentId: null,
    ...times,
    revision: 1,
    document,
    thumbnail: "x",
    thumbnailVersion: 3,
    recovery: [],
  };
}

const put = (device: TrialDevice, record: StoredProject) =>
  device.on(async () => {
    const db = await openProjectsDb();
    await transact(db, BOTH, "readwrite", async (tx) => {
      const stored = await tx.objectStore("projects").get(record.id);
      await putProject(tx, { ...record, revision: (stored?.revision ?? 0) + 1 }, record.recovery);
    });
    db.close();
  });

const read = (device: TrialDevice, id: string) =>
  device.on(async () => {
    const db = await openProjectsDb();
    const record = await db.get("projects", id);
    const recovery = await versionsOf(db, id);
    db.close();
    return record && { ...record, recovery };
  });

const remove = (device: TrialDevice, key: string) => device.on(() => applyLocal([{ key }]));

test("a second device receives projects, library, workshop and settings, without pictures and saved versions", async () => {
  await put(phone, { ...project("a", "Krabička", 1), recovery: [{ savedAt: at(0), document: { bodies: [] } }] });
  const shared = {
    "l:i": { id: "i", name: "Šroub", tags: ["m3"], document: { bodies: [] }, savedAt: at(2) },
    "s:spools:42": { id: 42, label: "Černá", _mod: 5 },
    "x:profile": { shopName: "Dílna" },
  };
  await phone.on(() => applyLocal(Object.entries(shared).map(([key, value]) => ({ key, value }))));
  expect(await phone.sync()).toMatchObject({ changed: 0, pushed: true, sent: 4, joined: 0 });

  const afterApply = vi.fn(async () => {});
  expect(await pc.sync({ afterApply })).toMatchObject({ changed: 4, pushed: false, joined: 0 });
  expect(afterApply).toHaveBeenCalledExactlyOnceWith(
    expect.arrayContaining(["p:a", "l:i", "s:spools:42", "x:profile"]),
  );
  expect(await pc.on(collectLocal)).toEqual(await phone.on(collectLocal));
  expect(await read(pc, "a")).toMatchObject({ revision: 1, recovery: [], thumbnail: null, thumbnailVersion: 0 });
  expect(await pc.sync()).toMatchObject({ changed: 0, pushed: false, sent: 0 });
});

test("a new device takes a large account in parts, and goes on where its line broke", async () => {
  for (const id of ["a", "b", "c", "d", "e"]) {
    await put(phone, project(id, id, 1));
    await phone.sync();
  }
  // Older deletions than those that it will need are forgotten already.
  await cloud.database.query("UPDATE zelvorn.accounts SET pruned_rev = rev WHERE token_hash = $1", [
    hashOf(await phone.on(() => authToken(getSyncKey()))),
  ]);
  const asked: string[] = [];
  cloud.wire.out = (path) => {
    if (asked.push(path) === 4) throw new TypeError("Failed to fetch");
  };
  await expect(pc.sync({}, { partBytes: 1 })).rejects.toThrow("Bez připojení");
  expect(Object.keys(await pc.on(collectLocal))).toEqual(["p:a", "p:b", "p:c"]);

  await remove(phone, "p:a");
  await put(phone, project("b", "změněný", 2));
  await remove(phone, "p:e");
  await phone.sync();
  expect(await pc.sync({}, { partBytes: 1 })).toMatchObject({ changed: 3, sent: 0 });
  expect(await pc.on(collectLocal)).toEqual(await phone.on(collectLocal));
  expect(asked.filter((path) => path.includes("since=0"))).toHaveLength(1);
});

test("edited on both devices while offline: the later edit stands and the earlier one stays as a saved version on both", async () => {
  await put(phone, project("a", "první", 1));
  await phone.sync();
  await pc.sync();
  await put(phone, project("a", "z telefonu", 5));
  // The computer's clock runs an hour ahead.
  await put(pc, project("a", "z počítače", 63));
  await phone.sync();
  expect(await pc.sync()).toMatchObject({ joined: 1, pushed: true });
  await phone.sync();

  for (const device of [phone, pc]) {
    const { name, recovery } = (await read(device, "a")) ?? {};
    expect(name).toBe("z počítače");
    expect(recovery?.map(({ document }) => document?.comments?.[0]?.text)).toContain("z telefonu");
  }
  expect((await read(pc, "a"))?.recovery[0]).toMatchObject({ source: "sync", savedAt: at(5) });
});

test("what two devices add to one model is there on both, however often each has saved; of one part the later edit stands", async () => {
  const inProjects = <T>(device: TrialDevice, act: (store: ProjectRepository) => Promise<T>) =>
    device.on(async () => {
      const db = await openProjectsDb();
      return act(createRepository(db)).finally(() => db.close());
    });
  const { id } = await inProjects(pc, (store) => store.create({ document: { bodies: [], photoDraft: null } }));
  const model = async (device: TrialDevice) => (await inProjects(device, (store) => store.get(id)))?.document;
  const change = (device: TrialDevice, edit: (document: ProjectDocument) => Partial<ProjectDocument>) =>
    inProjects(device, async (store) => {
      const { revision, document } = (await store.get(id)) as ProjectRecord;
      await store.save(id, revision, { document: { ...document, ...edit(document) } });
    });
  const meet = async () => {
    const disputes: unknown[] = [];
    const tellMerge: SyncHooks["tellMerge"] = (merge) => void disputes.push(...merge.disputes);
    for (const device of [pc, phone, pc]) await device.sync({ tellMerge });
    expect(await model(phone)).toEqual(await model(pc));
    return disputes;
  };
  await meet();

  const numbers = Array.from({ length: 10 }, (_, number) => String(number));
  for (const name of numbers) {
    await change(pc, ({ bodies }) => ({ bodies: [...bodies, sampleBody({ id: name, name })] }));
    await change(phone, ({ comments = [] }) => ({ comments: [...comments, { id: name, text: name, pos: [0, 0, 0] }] }));
  }
  expect(await meet()).toEqual([]);
  expect(await model(pc)).toMatchObject({
    bodies: numbers.map((name) => ({ name })),
    comments: numbers.map((text) => ({ text })),
  });

  const renamed = (name: string) => (document: ProjectDocument) => ({
    bodies: document.bodies.map((body) => (body.id === "3" ? { ...body, name } : body)),
  });
  await change(pc, renamed("z počítače"));
  await change(phone, renamed("z telefonu"));
  expect(await meet()).toMatchObject([{ key: `p:${id}`, path: ["document", "bodies", "z telefonu", "name"] }]);
  expect((await model(pc))?.bodies[3]?.name).toBe("z telefonu");
});

test("logged out for a time: what was deleted elsewhere meanwhile is gone, and so is what was deleted here and not yet sent", async () => {
  const key = await trialAccount([phone, pc]);
  for (const id of ["a", "b", "c"]) await put(pc, project(id, id, 1));
  for (const device of [pc, phone]) await device.sync();
  const remove = (device: TrialDevice, id: string) => device.on(() => applyLocal([{ key: `p:${id}` }]));
  const there = async (device: TrialDevice) => Object.keys(await device.on(collectLocal));

  await remove(phone, "b");
  await phone.leave();
  await remove(pc, "a");
  await pc.sync();
  await phone.link(key);
  for (const device of [phone, pc]) await device.sync();
  for (const device of [phone, pc]) expect(await there(device)).toEqual(["p:c"]);

  await phone.leave();
  // An account that was deleted and made anew has nothing yet, and takes nothing away.
  const { token } = await keyMaterial(key);
  await cloud.database.query("DELETE FROM zelvorn.accounts WHERE token_hash = $1", [hashOf(token)]);
  await api("/link", { method: "POST", json: { token } });
  await phone.link(key);
  await phone.sync();
  expect(await there(phone)).toEqual(["p:c"]);
});

/** So often that the oldest saved versions have to go. */
const saveOften = (device: TrialDevice) =>
  device.on(async () => {
    const db = await openProjectsDb();
    const store = createRepository(db);
    const { revision = 0 } = (await store.get("a")) ?? {};
    for (let edit = 0; edit < 10; edit++) {
      const document = { bodies: [sampleBody({ name: String(edit) })], photoDraft: null };
      await store.save("a", revision + edit, { document });
    }
    db.close();
  });

test("the work that lost a merge outlives any number of further saves among the saved versions", async () => {
  await put(phone, project("a", "z telefonu", 5));
  await phone.sync();
  await put(pc, project("a", "z počítače", 9));
  await pc.sync();
  await saveOften(pc);
  const { recovery = [] } = (await read(pc, "a")) ?? {};
  expect(recovery).toHaveLength(8);
  expect(recovery.at(-1)?.document?.comments?.[0]?.text).toBe("z telefonu");
});

test("renamed on one device and modelled on the other: both stand, and once deleted it stays so, whatever backup the server has", async () => {
  const first = project("a", "a", 1);
  await put(phone, first);
  await phone.sync();
  await pc.sync();
  await put(phone, { ...first, name: "Organizér", updatedAt: at(2) });
  const modelled = project("a", "a", 3);
  await put(pc, modelled);
  await phone.sync();
  await pc.sync();
  await phone.sync();
  for (const device of [phone, pc]) {
    expect(await read(device, "a")).toMatchObject({ name: "Organizér", document: modelled.document });
  }
  const restore = await backUp(cloud.database, await phone.on(async () => authToken(getSyncKey())));
  await remove(phone, "p:a");
  await phone.sync();
  await pc.sync();
  await restore();
  for (const device of [pc, phone, pc]) await device.sync();
  for (const device of [phone, pc]) expect(await device.on(collectLocal)).toEqual({});
});

test("whatever backup the server has and whenever it is changed, the workshop's prices are in the currency that stands on its card", async () => {
  const card = (device: TrialDevice, value: object) => device.on(() => applyLocal([{ key: "x:profile", value }]));
  await card(phone, { currency: "CZK", kwh: 6 });
  await phone.sync();
  const restore = await backUp(cloud.database, await phone.on(async () => authToken(getSyncKey())));
  await card(phone, { currency: "EUR", kwh: 0.25 });
  for (const device of [phone, pc]) await device.sync();
  await restore();
  await card(phone, { currency: "CZK", kwh: 7 });
  for (const device of [phone, pc, phone]) await device.sync();
  for (const device of [phone, pc]) {
    expect(await device.on(collectLocal)).toEqual({ "x:profile": { currency: "CZK", kwh: 7 } });
  }

  const spool = { id: 7, label: "Černá", priceCents: 49_900, _mod: 5 };
  await phone.on(() => applyLocal([{ key: "s:spools:7", value: spool }]));
  await phone.sync();
  cloud.wire.out = async () => {
    cloud.wire.out = () => {};
    await card(pc, { currency: "EUR", kwh: 0.3 });
  };
  for (const device of [pc, phone]) await device.sync();
  for (const device of [phone, pc]) {
    expect(await device.on(collectLocal)).toMatchObject({
      "x:profile": { currency: "EUR" },
      "s:spools:7": { priceCents: 0 },
    });
  }

  // The extras are stored by the page, a moment later.
  const magnet = { id: "m", name: "Magnet", priceCents: 350, stock: 1 };
  await phone.on(() => applyLocal([{ key: "x:extras", value: [magnet] }]));
  await phone.sync();
  let isChanged = false;
  const afterMerge = () => {
    if (!isChanged) writeSettingRecords([{ key: "x:profile", value: { currency: "CZK", kwh: 7 } }]);
    isChanged = true;
  };
  await pc.sync({}, { afterMerge });
  expect(await pc.on(collectLocal)).toMatchObject({ "x:extras": [{ priceCents: 0 }] });
});

test("a page closed before it has stored the workshop's new currency does so later, although the server has lost it by then", async () => {
  const card = (currency: string) => ({ key: "x:profile", value: { currency } });
  const spool = { id: 7, label: "Černá", priceCents: 2000, _mod: 5 };
  await phone.on(() => applyLocal([card("CZK")]));
  for (const device of [phone, pc]) await device.sync();
  const restore = await backUp(cloud.database, await phone.on(async () => authToken(getSyncKey())));
  await phone.on(() => applyLocal([card("EUR"), { key: "s:spools:7", value: spool }]));
  await phone.sync();
  const closing = new AbortController();
  const closed = pc.sync({}, { signal: closing.signal, afterMerge: () => closing.abort() });
  await expect(closed).rejects.toThrow("aborted");
  await restore();
  // Priced while the page still reckons in crowns.
  await pc.on(() => applyLocal([{ key: "s:spools:8", value: { ...spool, id: 8, priceCents: 49_900 } }]));
  await pc.sync();
  expect(await pc.on(collectLocal)).toMatchObject({
    "x:profile": { currency: "EUR" },
    "s:spools:7": { priceCents: 2000 },
    "s:spools:8": { priceCents: 0 },
  });
});

test("orders finished on two devices take their filament off the stock once, stay finished and paid, and free no number", async () => {
  const order = (id: number, changed: object) => ({ key: `s:quotes:${id}`, value: { id, _mod: 1, ...changed } });
  const spool = (_mod: number, left: number, ...orders: number[]): SpoolRecord => {
    const uses = orders.map((by) => ({ by, at: at(by), grams: 40 }));
    return { id: 7, _mod, label: "Černá", material: "PLA", priceCents: 0, qty: 1, net: 1000, left, uses };
  };
  const stored = (value: object) => ({ key: "s:spools:7", value });
  const change = (device: TrialDevice, ...changes: RecordChange[]) => device.on(() => applyLocal(changes));
  await change(phone, stored(spool(1, 1000)), ...[1, 2, 3].map((id) => order(id, { status: "draft" })));
  await phone.sync();
  await pc.sync();

  const done = { status: "done", finished: true };
  // Two more spools were put on the shelf there, too.
  const bought = withUse(spool(5, 920, 1, 2), { by: 99, at: at(3), pieces: 2 });
  await change(phone, stored(bought), order(1, { ...done, statusAt: at(1), _mod: 5 }));
  await change(phone, order(3, { status: "paid", statusAt: at(5), documents: [{ number: "FA-1" }], _mod: 5 }));
  // The computer's edits are later, and know nothing of that.
  await change(pc, stored(spool(9, 920, 2, 3)), order(1, { status: "printing", statusAt: at(9), _mod: 9 }));
  await change(pc, order(3, { status: "draft", documents: [{ number: "FA-2" }], _mod: 9 }));
  const numbers = (value: object) => ({ key: "x:documentNumbers", value });
  await change(phone, numbers({ "FA-2030": 3, "NA-2030": 1 }));
  await change(pc, numbers({ "FA-2030": 2, "ZF-2030": 4 }));
  const magnets = { id: "m", name: "Magnet", priceCents: 350, stock: 100 };
  const extras = (...value: ExtraItem[]) => ({ key: "x:extras", value });
  await change(phone, extras(withoutPieces(withoutPieces(magnets, 1, at(1), 8), 2, at(2), 4)));
  await change(pc, extras({ ...magnets, id: "s", name: "Šroub" }, withoutPieces(magnets, 2, at(2), 4)));
  await phone.sync();
  expect(await pc.sync()).toMatchObject({ joined: 5 });
  await phone.sync();
  for (const device of [phone, pc]) {
    const records = await device.on(collectLocal);
    expect(records["s:spools:7"]).toMatchObject({ left: 880, qty: 3 });
    expect(records["x:extras"]).toMatchObject([{ name: "Šroub" }, { name: "Magnet", stock: 88 }]);
    expect(records["x:documentNumbers"]).toEqual({ "FA-2030": 3, "NA-2030": 1, "ZF-2030": 4 });
    expect(records["s:quotes:1"]).toMatchObject({ status: "printing", finished: true });
    expect(records["s:quotes:3"]).toMatchObject({
      status: "paid",
      documents: [{ number: "FA-2" }, { number: "FA-1" }],
    });
  }
  expect(await pc.sync()).toMatchObject({ changed: 0, pushed: false });
});

test("a setting edited while a pass runs is merged with what comes, and the others are counted once", async () => {
  const magnet = (stock: number) => ({ key: "x:extras", value: [{ id: "m", name: "Magnet", priceCents: 1, stock }] });
  const card = (value: object) => ({ key: "x:profile", value });
  await phone.on(() => applyLocal([magnet(10), card({ shopName: "Dílna" })]));
  await phone.sync();
  await pc.sync();
  await phone.on(() => applyLocal([magnet(15), card({ shopName: "Dílna", note: "z telefonu" })]));
  await phone.sync();
  await pc.on(() => applyLocal([magnet(30)]));
  let isEdited = false;
  const afterMerge = () => {
    if (!isEdited) writeSettingRecords([card({ shopName: "Přejmenovaná" })]);
    isEdited = true;
  };
  await pc.sync({}, { afterMerge });
  await phone.sync();
  for (const device of [phone, pc]) {
    expect(await device.on(collectLocal)).toMatchObject({
      "x:extras": [{ stock: 35 }],
      "x:profile": { shopName: "Přejmenovaná", note: "z telefonu" },
    });
  }
});

test("pieces that two devices have bought are counted once, also when the page is closed as soon as it has stored them", async () => {
  const count = (stock: number) =>
    applyLocal([{ key: "x:extras", value: [{ id: "m", name: "Magnet", priceCents: 1, stock }] }]);
  await phone.on(() => count(10));
  for (const device of [phone, pc]) await device.sync();
  await phone.on(() => count(15));
  await phone.sync();
  await pc.on(() => count(30));
  const close = () => {
    throw new Error("closed");
  };
  await expect(pc.sync({ tellMerge: close })).rejects.toThrow("closed");
  for (const device of [pc, phone]) {
    await device.sync();
    expect(await device.on(collectLocal)).toMatchObject({ "x:extras": [{ stock: 35 }] });
  }
});

test("deleted here, unchanged there: gone on both; deleted here, edited there: the edit survives", async () => {
  await put(phone, project("a", "a", 1));
  await put(phone, project("b", "b", 1));
  await phone.sync();
  await pc.sync();
  await remove(phone, "p:a");
  await remove(phone, "p:b");
  await put(pc, project("b", "upravené", 2));
  await phone.sync();
  await pc.sync();
  await phone.sync();
  for (const device of [phone, pc]) expect(Object.keys(await device.on(collectLocal))).toEqual(["p:b"]);
});

test("a full account learns what was deleted before it refuses what is new", async () => {
  await put(phone, project("a", "a", 1));
  await phone.sync();
  await pc.sync();
  const held = (bytes: number) => cloud.database.query("UPDATE zelvorn.accounts SET bytes = bytes + $1", [bytes]);
  await held(5e9);
  await put(phone, project("0", "nové", 2));
  await remove(phone, "p:a");
  await expect(phone.sync()).rejects.toThrow("Účet je plný");
  await pc.sync();
  expect(await pc.on(collectLocal)).toEqual({});
  await held(-5e9);
  expect(await phone.sync()).toMatchObject({ sent: 1 });
});

test("what somebody works on is left alone on both sides, and merged when they have finished", async () => {
  await put(phone, project("a", "a", 1));
  await phone.sync();
  await pc.sync();
  await put(phone, project("a", "z telefonu", 9));
  await phone.sync();
  await put(pc, project("b", "b", 1));
  expect(await pc.sync({ protectedKeys: () => ["p:a"] })).toMatchObject({ changed: 0, joined: 0, sent: 1 });
  expect((await read(pc, "a"))?.name).toBe("a");
  expect(await phone.sync()).toMatchObject({ changed: 1 });
  expect((await read(phone, "a"))?.name).toBe("z telefonu");
  expect(await pc.sync()).toMatchObject({ changed: 1, sent: 0 });
  expect((await read(pc, "a"))?.name).toBe("z telefonu");
});

test("what was sent while somebody worked on another record is sent again to a server that was put back meanwhile", async () => {
  await put(phone, project("a", "a", 1));
  await phone.sync();
  await pc.sync();
  await put(phone, project("a", "z telefonu", 9));
  await phone.sync();
  const restore = await backUp(cloud.database, await phone.on(async () => authToken(getSyncKey())));
  await put(pc, project("b", "b", 1));
  expect(await pc.sync({ protectedKeys: () => ["p:a"] })).toMatchObject({ sent: 1 });
  await restore();
  await pc.sync();
  await phone.sync();
  expect(await read(phone, "b")).toBeDefined();
});

test("a record saved while the server's answer was on its way is merged, not overwritten", async () => {
  await put(phone, project("a", "a", 1));
  await phone.sync();
  await pc.sync();
  await put(phone, project("a", "z telefonu", 5));
  await phone.sync();
  let saves = 0;
  cloud.wire.out = async (path) => {
    if (path.includes("since") && saves++ === 0) await put(pc, project("a", "právě uložené", 9));
  };
  // The records were read before the request, so the save must be noticed.
  expect(await pc.sync()).toMatchObject({ joined: 1 });
  expect(await read(pc, "a")).toMatchObject({ name: "právě uložené" });
  await phone.sync();
  expect((await read(phone, "a"))?.name).toBe("právě uložené");
});

test("whoever has gone on working by the time the server answers has it sent all the same", async () => {
  await put(phone, project("a", "a", 1));
  cloud.wire.out = async (path) => {
    if (path.includes("since")) await put(phone, project("a", "právě uložené", 2));
  };
  expect(await phone.sync()).toMatchObject({ sent: 1 });
  cloud.wire.out = () => {};
  await pc.sync();
  expect((await read(pc, "a"))?.name).toBe("právě uložené");
  expect(await phone.sync()).toMatchObject({ sent: 0, joined: 0 });

  // The same where another device works on it, too.
  await put(pc, project("a", "z počítače", 3));
  await pc.sync();
  let edits = 0;
  cloud.wire.out = async (path) => {
    if (path.includes("since")) await put(phone, project("a", `úprava ${++edits}`, 3 + edits));
  };
  expect(await phone.sync()).toMatchObject({ joined: 1, sent: 1 });

  // What was finished meanwhile goes together with the filament that it took.
  const order = (status: string) => ({ key: "s:quotes:1", value: { id: 1, status, _mod: 1 } });
  const spool = (left: number) => ({ key: "s:spools:7", value: { id: 7, left, _mod: 1 } });
  await phone.on(() => applyLocal([order("draft"), spool(1000)]));
  cloud.wire.out = () => {};
  await phone.sync();
  await phone.on(() => applyLocal([order("printing")]));
  cloud.wire.out = async (path) => {
    if (path.includes("since")) await phone.on(() => applyLocal([order("done"), spool(960)]));
  };
  await phone.sync();
  await pc.sync();
  expect(await pc.on(collectLocal)).toMatchObject({ "s:quotes:1": { status: "done" }, "s:spools:7": { left: 960 } });
});

/** One by one, so often that the oldest saved versions have to go. */
const addParts = (device: TrialDevice) =>
  device.on(async () => {
    const db = await openProjectsDb();
    const store = createRepository(db);
    const names: string[] = [];
    for (let part = 0; part < 10; part++) {
      const { revision = 0, document } = (await store.get("a")) ?? {};
      const name = randomUUID();
      const bodies = [...(document?.bodies ?? []), sampleBody({ id: name, name })];
      await store.save("a", revision, { document: { bodies, photoDraft: null } });
      names.push(name);
    }
    db.close();
    return names;
  });

const modelsInCommon = () =>
  withDatabase(openProjectsDb(), (db) => db.getAllKeys("settings", rangeUnder("agreedModel")));

test("two who work on one project without a pause keep all parts of both, whenever they are edited during a sync", async () => {
  await put(phone, project("a", "a", 1));
  await phone.sync();
  await pc.sync();
  const made: string[] = [];
  const work = async (device: TrialDevice) => void made.push(...(await addParts(device)));
  for (const [method, isRested] of [["GET"], ["POST"], ["POST", true]] as const) {
    for (const device of [phone, pc]) {
      const other = device === phone ? pc : phone;
      if (isRested) await device.sync();
      await work(device);
      cloud.wire.out = async (_, asked) => {
        if (asked !== method) return;
        cloud.wire.out = () => {};
        for (const each of [device, other]) await work(each);
        await other.sync();
      };
      await device.sync();
    }
  }
  for (const device of [phone, pc, phone]) await device.sync();
  for (const device of [phone, pc]) {
    const parts = (await read(device, "a"))?.document.bodies.map(({ name }) => name);
    expect(parts?.toSorted()).toEqual(made.toSorted());
  }
  // What was kept for that is gone once they rest.
  await pc.sync();
  for (const device of [phone, pc]) expect(await device.on(modelsInCommon)).toEqual([]);
});

test("a line that breaks again and again costs no part: what didn't arrive was never in common", async () => {
  await put(phone, project("a", "a", 1));
  await phone.sync();
  await pc.sync();
  const made: string[] = [];
  for (const device of [phone, phone, phone, phone, pc]) {
    made.push(...(await addParts(device)));
    cloud.wire.out = (_, method) => {
      if (method === "POST") throw new TypeError("Failed to fetch");
    };
    await expect(device.sync()).rejects.toThrow();
    cloud.wire.out = () => {};
  }
  for (const device of [pc, phone, pc]) await device.sync();
  for (const device of [phone, pc]) {
    const parts = (await read(device, "a"))?.document.bodies.map(({ name }) => name);
    expect(parts?.toSorted()).toEqual(made.toSorted());
  }
});

/** Lets another device write each time this one is about to push. */
function beforeEachPush(act: () => Promise<unknown>) {
  cloud.wire.out = async (path, method) => {
    if (method !== "POST" || !path.endsWith("/records")) return;
    const again = cloud.wire.out;
    cloud.wire.out = () => {};
    await act();
    cloud.wire.out = again;
  };
}

test("another device that writes first is taken in before the own changes go out", async () => {
  await put(phone, project("a", "a", 1));
  await put(pc, project("b", "b", 1));
  beforeEachPush(() => phone.sync());
  expect(await pc.sync()).toMatchObject({ pushed: true, sent: 1 });
  await phone.sync();
  for (const device of [phone, pc]) expect(Object.keys(await device.on(collectLocal))).toEqual(["p:a", "p:b"]);
});

test("against a device that writes without a pause a pass gives up, and says so", async () => {
  await put(pc, project("b", "b", 1));
  let minute = 0;
  beforeEachPush(async () => {
    await put(phone, project("a", "a", ++minute));
    await phone.sync();
  });
  await expect(pc.sync()).rejects.toThrow("Druhé zařízení právě zapisuje, zkus to za chvíli.");
  expect(minute).toBe(4);
});

test("what gave way in the very first pass is named, although the page was closed before it could say so", async () => {
  await put(phone, project("a", "z telefonu", 9));
  await phone.sync();
  await put(pc, project("a", "z počítače", 2));
  const closing = new AbortController();
  const closed = pc.sync({}, { signal: closing.signal, afterMerge: () => closing.abort() });
  await expect(closed).rejects.toThrow("aborted");
  const tellMerge = vi.fn();
  await pc.sync({ tellMerge });
  const [[{ disputes }]] = tellMerge.mock.calls as [[{ disputes: { path: string[] }[] }]];
  expect(disputes.map(({ path }) => path)).toContainEqual(["document"]);
});

test("a pass that loses the connection can be repeated without loss, and keeps no version twice", async () => {
  await put(phone, project("a", "z telefonu", 1));
  await phone.sync();
  await put(pc, project("a", "z počítače", 2));
  const breakOff: TrialCloud["wire"]["out"] = (_, method) => {
    if (method === "POST") throw new TypeError("Failed to fetch");
  };
  cloud.wire.out = breakOff;
  for (let i = 0; i < 3; i++) await expect(pc.sync()).rejects.toThrow("Bez připojení k internetu nebo k serveru.");
  // The server has the changes now, but this device doesn't know.
  [cloud.wire.out, cloud.wire.back] = [() => {}, breakOff];
  await expect(pc.sync()).rejects.toThrow("Bez připojení k internetu nebo k serveru.");
  cloud.wire.back = () => {};
  expect(await pc.sync()).toMatchObject({ changed: 0, sent: 0, joined: 0 });
  expect((await read(pc, "a"))?.recovery).toHaveLength(1);
  await phone.sync();
  expect((await read(phone, "a"))?.name).toBe("z počítače");
});

test("what reached the server without an answer is known as one's own: deleted after that, it stays deleted", async () => {
  await put(phone, project("a", "a", 1));
  cloud.wire.back = (_, method) => {
    if (method === "POST") throw new TypeError("Failed to fetch");
  };
  await expect(phone.sync()).rejects.toThrow("Bez připojení");
  cloud.wire.back = () => {};
  await remove(phone, "p:a");
  expect(await phone.sync()).toMatchObject({ changed: 0, sent: 1, joined: 0 });
  await pc.sync();
  for (const device of [phone, pc]) expect(await device.on(collectLocal)).toEqual({});
});

test("a device without room to remember what it sends sends nothing, so nothing that is deleted comes back", async () => {
  await put(phone, project("a", "Krabička", 1));
  const freeDisk = fillDisk();
  await expect(phone.sync()).rejects.toThrow("nemá místo");
  await remove(phone, "p:a");
  freeDisk();
  await phone.sync();
  expect(await read(phone, "a")).toBeUndefined();
});

test("on a full disk no project gives way before the person can be told, and what nobody else has changed arrives", async () => {
  await put(phone, project("a", "první", 1));
  for (const device of [phone, pc]) await device.sync();
  await put(phone, project("a", "z telefonu", 2));
  for (const id of ["a", "b"]) await put(pc, project(id, "z počítače", 3));
  await pc.sync();
  const freeDisk = fillDisk();
  await expect(phone.sync()).rejects.toThrow("nemá místo");
  expect([await read(phone, "a"), await read(phone, "b")]).toMatchObject([
    { name: "z telefonu" },
    { name: "z počítače" },
  ]);
  freeDisk();
  const tellMerge = vi.fn();
  await phone.sync({ tellMerge });
  expect(tellMerge).toHaveBeenCalledOnce();
});

/** From now on the device takes nothing more, once it has written so often. The answer makes room again, and says whether it was needed. */
function endRoomAfter(writes: number): () => boolean {
  let left = writes;
  const write = () => {
    if (left-- <= 0) throw new DOMException("Full", "QuotaExceededError");
  };
  const { put } = IDBObjectStore.prototype;
  const { setItem } = localStorage;
  const spies = [
    vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (this: IDBObjectStore, ...row) {
      write();
      return put.apply(this, row);
    }),
    vi.spyOn(localStorage, "setItem").mockImplementation((...entry) => {
      write();
      setItem(...entry);
    }),
  ];
  return () => {
    for (const spy of spies) spy.mockRestore();
    return left < 0;
  };
}

test("wherever in a pass the room ends, what gives way is named in the end, and what people buy is counted once", async () => {
  const edit = async (device: TrialDevice, name: string, minute: number, qty: number) => {
    await put(device, project("a", name, minute));
    const changes: RecordChange[] = [
      { key: "l:i", value: { id: "i", name, tags: [], document: { bodies: [] }, savedAt: at(minute) } },
      { key: "s:spools:1", value: { id: 1, label: name, qty, _mod: minute } },
      { key: "x:profile", value: { shopName: name }, time: minute },
      { key: "x:quoteDesign", value: { footerNote: name }, time: minute },
    ];
    await device.on(() => applyLocal(changes));
  };
  let wasFull = true;
  for (let writes = 0; wasFull; writes++) {
    await trialAccount([phone, pc]);
    await edit(phone, "první", 1, 10);
    for (const device of [phone, pc]) await device.sync();
    await edit(pc, "z počítače", 2, 30);
    await edit(phone, "z telefonu", 3, 15);
    await phone.sync();
    const named = new Set<string>();
    const tellMerge: SyncHooks["tellMerge"] = ({ disputes }) => {
      for (const { key, lost } of disputes) if (lost === "z počítače") named.add(key);
    };
    const makeRoom = await pc.on(async () => endRoomAfter(writes));
    await pc.sync({ tellMerge }).catch(() => {});
    wasFull = makeRoom();
    await pc.sync({ tellMerge });
    expect([...named].sort(), `after ${writes} writes`).toEqual([
      "l:i",
      "p:a",
      "s:spools:1",
      "x:profile",
      "x:quoteDesign",
    ]);
    expect(await pc.on(collectLocal), `after ${writes} writes`).toMatchObject({ "s:spools:1": { qty: 35 } });
    [phone, pc] = [trialDevice(), trialDevice()];
  }
});

test("what has just arrived when the disk gets full, and is deleted then, doesn't come back", async () => {
  const key = "s:quotes:5";
  await phone.on(() => applyLocal([{ key, value: { id: 5, _mod: 1 } }]));
  await phone.sync();
  const { put } = IDBObjectStore.prototype;
  let isFull = false;
  const full = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (this: IDBObjectStore, ...row) {
    // The common records are what a device can do without.
    isFull ||= Array.isArray(row[1]) && row[1][0] === "agreed";
    if (isFull) throw new DOMException("Full", "QuotaExceededError");
    return put.apply(this, row);
  });
  await pc.sync().catch(() => {});
  full.mockRestore();
  expect(await pc.on(collectLocal)).toHaveProperty([key]);
  await remove(pc, key);
  await pc.sync();
  expect(await pc.on(collectLocal)).toEqual({});
});

test.each([1, 2])(
  "on disks that fill up and get room again, what people buy is counted once: life %i",
  async (life) => {
    let state = life * 7919;
    const below = (most: number) => {
      state = (state * 48_271) % 2_147_483_647;
      return state % most;
    };
    const counts = async () => {
      const { "s:spools:1": spool, "x:extras": extras } = await collectLocal();
      return [(spool as SpoolRecord).qty ?? 0, (extras as ExtraItem[])[0]?.stock ?? 0] as const;
    };
    const count = (qty: number, stock: number) =>
      applyLocal([
        { key: "s:spools:1", value: { id: 1, label: "Modrá", qty, _mod: 1 } },
        { key: "x:extras", value: [{ id: "m", name: "Magnet", stock }] },
      ]);
    const bought = [1000, 1000] as [number, number];
    await phone.on(() => count(...bought));
    for (const device of [phone, pc]) await device.sync();
    for (let step = 0; step < 60; step++) {
      const device = below(2) ? phone : pc;
      if (below(2)) {
        // Two who have bought as much as each other look like one.
        const [spools, magnets] = below(2) ? [below(1_000_000), 0] : [0, below(1_000_000)];
        bought[0] += spools;
        bought[1] += magnets;
        await device.on(async () => {
          const [qty, stock] = await counts();
          await count(qty + spools, stock + magnets);
        });
      } else {
        const freeDisk = below(2) ? fillDisk(below(7)) : () => {};
        await device.sync().catch(() => {});
        freeDisk();
      }
    }
    for (const device of [phone, pc, phone]) await device.sync();
    for (const device of [phone, pc]) expect(await device.on(counts)).toEqual(bought);
  },
);

test("a project whose saved versions hold an edit that nobody else has outlives a deletion elsewhere, but not a second one", async () => {
  await put(phone, project("a", "a", 1));
  await phone.sync();
  await pc.sync();
  await put(phone, project("a", "na cestě", 2));
  await put(pc, project("a", "z počítače", 3));
  await pc.sync();
  await phone.sync();
  await saveOften(phone);
  await phone.sync();
  await pc.sync();
  await remove(pc, "p:a");
  await pc.sync();
  await phone.sync();
  const { name, recovery } = (await read(phone, "a")) ?? {};
  expect([name, recovery?.at(-1)?.document?.comments?.[0]?.text]).toEqual(["z počítače", "na cestě"]);
  await pc.sync();
  expect((await read(pc, "a"))?.name).toBe("z počítače");

  await remove(pc, "p:a");
  await pc.sync();
  await phone.sync();
  expect(await read(phone, "a")).toBeUndefined();
});

test("pieces are counted once, also when the browser has lost what the page stored last", async () => {
  const spool = { id: 42, label: "Černá", material: "PLA", net: 1, left: 1, priceCents: 1 };
  const count = (qty: number, _mod: number) => applyLocal([{ key: "s:spools:42", value: { ...spool, qty, _mod } }]);
  await pc.on(() => count(1, 1));
  await pc.sync();
  const losePower = await pc.on(async () => rememberSettings());
  await pc.on(() => count(12, 2));
  await pc.sync();
  await pc.on(() => count(11, 3));
  await pc.on(async () => losePower());
  await pc.sync();
  expect(await pc.on(collectLocal)).toMatchObject({ "s:spools:42": { qty: 11 } });
});

test("a pass of an account that was left meanwhile writes neither records nor its base", async () => {
  await put(phone, project("a", "cizí", 1));
  await phone.sync();
  const next = generateKey();
  cloud.wire.out = () => pc.link(next);
  await expect(pc.sync()).rejects.toThrow("mezitím");
  expect(await pc.on(collectLocal)).toEqual({});
  const db = await pc.on(openProjectsDb);
  expect(await db.get("settings", "nextSyncBase")).toBeUndefined();
  db.close();
});

test("an account made anew on the server deletes nothing on the devices", async () => {
  await put(phone, project("a", "a", 1));
  await phone.sync();
  const token = await phone.on(async () => authToken(getSyncKey()));
  await api("/account", { method: "DELETE", token });
  await expect(phone.sync()).rejects.toThrow(/neexistuje/);
  await api("/link", { method: "POST", json: { token } });
  await expect(phone.sync()).rejects.toThrow(/neexistuje/);
  expect(await read(phone, "a")).toBeDefined();
});

test.each(["nubrix", "trelmo-filament"])(
  "a device whose database %s the browser had to make anew gets everything back instead of deleting it",
  async (name) => {
    await put(phone, project("a", "a", 1));
    await phone.on(() => applyLocal([{ key: "s:spools:42", value: { id: 42, label: "Černá", _mod: 5 } }]));
    await phone.sync();
    const before = await phone.on(collectLocal);
    await phone.on(() => deleteDB(name));
    expect(await phone.sync()).toMatchObject({ changed: 1, sent: 0 });
    expect(await phone.on(collectLocal)).toEqual(before);
  },
);

test("the server's files hold neither the key nor the token nor a word of a project", async () => {
  const key = await phone.on(async () => getSyncKey());
  const material = await keyMaterial(key);
  await put(phone, project("a", "Tajná krabička", 1));
  await phone.sync();
  const files = await readdir(cloud.folder, { recursive: true, withFileTypes: true });
  const contents = await Promise.all(
    files.filter((file) => file.isFile()).map((file) => readFile(join(file.parentPath, file.name))),
  );
  const isStored = (text: string) => contents.some((content) => content.includes(text));
  expect(isStored(await recordId(material, "p:a"))).toBe(true);
  expect([key, material.token, "Tajná krabička"].filter(isStored)).toEqual([]);
});
