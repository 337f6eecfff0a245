import { openDB } from "idb";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { collectLocal } from "../../../tests/local-records.ts";
import {
  fillDisk,
  rememberSettings,
  startTrialCloud,
  type TrialCloud,
  trialAccount,
  trialDevice,
  versionsOf,
} from "../../../tests/trial-devices.ts";
import { sampleBody } from "../../core/model/body-samples.ts";
import type { RecordKey } from "../../core/model/shared-records.ts";
import { applyLocal } from "../../core/store/account-records.ts";
import { loadCustomers, saveCustomers } from "../../core/store/customers.ts";
import { openProjectsDb } from "../../core/store/projects-db.ts";
import { readSecret, writeSecret } from "../../core/store/secrets.ts";
import type { SyncBase } from "../sync/sync-base.ts";
import { forgetAccount, getSyncKey } from "./account-store.ts";
import { handOver, hasPutAside, noteLeaving, recoverOwner } from "./device-owner.ts";

const answer = vi.hoisted(() => ({ next: "Odložit" }));
vi.mock("../../core/platform/dialogs.ts", () => ({
  trelmoChoose: async (_title: string, _text: string, ...labels: string[]) =>
    labels.find((label) => label.startsWith(answer.next)),
}));

let cloud: TrialCloud;
beforeAll(async () => {
  cloud = await startTrialCloud();
  // Node has no page.
  vi.stubGlobal("window", new EventTarget());
  vi.stubGlobal("navigator", {
    locks: { request: (_name: string, _how: unknown, act: (lock: object) => unknown) => act({}) },
  });
}, 180_000);
afterAll(() => cloud.close());
afterEach(() => {
  vi.restoreAllMocks();
  answer.next = "Odložit";
  cloud.wire.out = () => {};
});
vi.setConfig({ testTimeout: 180_000 });

/** Everything on the device that its person could come upon. */
async function everything(): Promise<string> {
  const found: unknown[] = Array.from({ length: localStorage.length }, (_, place) =>
    localStorage.getItem(String(localStorage.key(place))),
  );
  for (const { name = "" } of await indexedDB.databases()) {
    if (/^zelvorn-(put|set)-aside$/.test(name)) continue;
    const db = await openDB(name);
    for (const store of db.objectStoreNames) found.push(...(await db.getAll(store)));
    db.close();
  }
  return JSON.stringify(found);
}

const time = "2030-01-01T12:00:00.000Z";
const KINDS: Readonly<Record<string, (id: number, name: string) => [RecordKey, object]>> = {
  project: (id, name) => [
    `p:${id}`,
    {
      id: String(id),
      name,
      parentId: null,
      createdAt: time,
      updatedAt: time,
      document: { bodies: [], photoDraft: null },
    },
  ],
  part: (id, name) => [
    `l:${id}`,
    { id: String(id), name, tags: [], savedAt: time, document: { bodies: [], photoDraft: null } },
  ],
  spool: (id, name) => [
    `s:spools:${id}`,
    { id, label: name, material: "PLA", net: 1, left: 1, priceCents: 1, _mod: 1 },
  ],
  quote: (id, name) => [
    `s:quotes:${id}`,
    { id, createdAt: time, status: "draft", job: { job: name }, cost: {}, _mod: 1 },
  ],
};
const customer = (name: string) => ({ name, email: "", phone: "", address: "", ico: "" });

const write = (records: Record<RecordKey, unknown>) =>
  applyLocal(Object.entries(records).map(([key, value]) => ({ key, value })));

/** The names of all that somebody has made here. */
async function made(): Promise<string[]> {
  const records = JSON.stringify(await collectLocal());
  return [...new Set(records.match(/(Anna|Boris) \d+/g))].sort();
}

const { PEOPLE_LIVES, PEOPLE_FIRST = "0" } = process.env;
const seeds = Array.from({ length: Number(PEOPLE_LIVES ?? 2) }, (_, life) => Number(PEOPLE_FIRST) + life);

test.each(seeds)(
  "two people share three devices: nobody sees the other's, and what each has made or deleted stays so: life %i",
  async (seed) => {
    let state = seed + 1;
    const below = (most: number) => {
      state = (state * 48_271) % 2_147_483_647;
      return state % most;
    };
    const people = await Promise.all(["Anna", "Boris"].map(async (name) => ({ name, key: await trialAccount([]) })));
    const alive = new Map(people.map(({ name }) => [name, new Set<string>()]));
    const devices = Array.from({ length: 3 }, () => ({
      ...trialDevice(),
      person: undefined as (typeof people)[0] | undefined,
      last: undefined as (typeof people)[0] | undefined,
    }));
    const log: string[] = [];
    const cutWire = () => {
      throw new TypeError("Failed to fetch");
    };

    /** Their first answer is the wrong one. */
    async function forgetPassword() {
      log.push("   has forgotten the password");
      const [before, key] = [await made(), await trialAccount([])];
      await handOver(key, "dilna");
      expect(await made()).toEqual([]);
      answer.next = "Spojit";
      await handOver(key, "dilna");
      answer.next = "Odložit";
      expect(await made()).toEqual(before);
    }

    async function logIn(device: (typeof devices)[0], person: (typeof people)[0]) {
      log.push(`${devices.indexOf(device)}: ${person.name} logs in`);
      if (device.last === person && below(3) === 0) await device.on(forgetPassword);
      const isPowerCut = below(3) === 0;
      await device.on(async () => {
        const losePower = rememberSettings();
        // Two people may choose the same name at login.
        await handOver(person.key, "dilna");
        if (!isPowerCut) return;
        log.push("   power cut");
        losePower();
        await recoverOwner();
        expect(getSyncKey()).toBe("");
        await handOver(person.key, "dilna");
      });
      device.person = device.last = person;
      const other = person.name === "Anna" ? "Boris" : "Anna";
      expect(await device.on(everything), `${person.name} sees nothing of ${other}`).not.toMatch(other);
    }

    async function logOut(device: (typeof devices)[0], isOffline: boolean) {
      log.push(`${devices.indexOf(device)}: logs out${isOffline ? " without a connection" : ""}`);
      if (isOffline) cloud.wire.out = cutWire;
      await device.sync().catch(() => {});
      cloud.wire.out = () => {};
      await device.on(async () => {
        const losePower = rememberSettings();
        await noteLeaving();
        forgetAccount();
        if (below(3) > 0) return;
        log.push("   power cut");
        losePower();
        await recoverOwner();
        expect(getSyncKey()).toBe("");
      });
      device.person = undefined;
    }

    async function edit({ name }: (typeof people)[0], id: number) {
      const own = alive.get(name);
      const here = Object.entries(await collectLocal());
      const isDeleting = below(3) === 0;
      const kind = below(5);
      if (kind === 4) {
        const customers = loadCustomers();
        const gone = isDeleting && customers[below(customers.length || 1)];
        if (gone) {
          saveCustomers(customers.filter((each) => each !== gone));
          own?.delete(gone.name);
          log.push(`   deletes customer ${gone.name}`);
          return;
        }
        saveCustomers([...customers, customer(`${name} ${id}`)]);
      } else if (isDeleting) {
        const [key, record] = here.filter(([key]) => !key.startsWith("x:"))[below(here.length || 1)] ?? [];
        if (!key) return;
        await applyLocal([{ key }]);
        const [gone = ""] = JSON.stringify(record).match(/(Anna|Boris) \d+/) ?? [];
        own?.delete(gone);
        log.push(`   deletes ${key} ${gone}`);
        return;
      } else {
        const [key, value] = Object.values(KINDS)[kind]?.(id, `${name} ${id}`) ?? ["", {}];
        await applyLocal([{ key, value }]);
      }
      own?.add(`${name} ${id}`);
      log.push(`   makes ${name} ${id}`);
      const db = await openProjectsDb();
      await db.put("settings", `${name} o zákazníkovi`, ["unfinished", "comment", String(id)]);
      db.close();
    }

    try {
      for (let step = 1; step <= 80; step++) {
        const device = devices[below(3)] as (typeof devices)[0];
        const { person } = device;
        const act = below(10);
        if (!person) await logIn(device, people[below(2)] as (typeof people)[0]);
        else if (act < 6) await device.on(() => edit(person, seed * 1000 + step));
        else if (act < 8) await device.sync();
        else await logOut(device, below(3) === 0);
      }
      for (const person of people) {
        for (const device of devices) {
          if (device.person) await logOut(device, false);
          await logIn(device, person);
        }
        for (let round = 0; round < 2; round++) for (const device of devices) await device.sync();
        for (const device of devices) expect(await device.on(made)).toEqual([...(alive.get(person.name) ?? [])].sort());
      }
    } catch (error) {
      console.error(log.join("\n"));
      throw error;
    }
  },
);

test.each([1, 2, 3, 4])(
  "a second account of one person takes everything along but the printer's key, also when the page is closed at step %i",
  (step) =>
    trialDevice().on(async () => {
      const [forgotten, next] = await Promise.all([trialAccount([]), trialAccount([])]);
      await handOver(forgotten, "Anna");
      await applyLocal(
        Object.values(KINDS)
          .map((make) => make(1, "Anna 1"))
          .map(([key, value]) => ({ key, value })),
      );
      localStorage.setItem("trelmo-pc-keys", "own keys");
      await writeSecret("printer-key", "tajný");
      const before = await collectLocal();

      const known = await indexedDB.databases();
      let steps = 0;
      answer.next = "Spojit";
      const databases = vi.spyOn(indexedDB, "databases").mockImplementation(async () => {
        if (++steps === step) throw new Error("Closed");
        return known;
      });
      await expect(handOver(next, " anna ")).rejects.toThrow();
      databases.mockRestore();
      await handOver(next, " anna ");
      expect(await collectLocal()).toEqual(before);
      expect(localStorage.getItem("trelmo-pc-keys")).toBe("own keys");
      expect(await readSecret("printer-key")).toBe("");
      answer.next = "Odložit";
      await handOver(forgotten, "Anna");
      expect(await readSecret("printer-key")).toBe("tajný");
    }),
);

test("whoever has put aside what was theirs is asked at each login until they make something, and nobody else is", () =>
  trialDevice().on(async () => {
    const [forgotten, next, third] = await Promise.all([trialAccount([]), trialAccount([]), trialAccount([])]);
    const make = (name: string) => write(Object.fromEntries([KINDS.project?.(1, name) as [RecordKey, object]]));
    const logIn = async (key: string, choice: string) => {
      answer.next = choice;
      await handOver(key, "dilna");
      return made();
    };
    await logIn(forgotten, "Odložit");
    await make("Anna 1");
    for (let time = 1; time <= 2; time++) expect(await logIn(next, "Odložit")).toEqual([]);
    expect(await logIn(third, "Spojit"), "they wait for Anna").toEqual([]);
    await make("Boris 1");
    const freeDisk = fillDisk(2);
    await expect(logIn(next, "Spojit")).rejects.toThrow("není v zařízení dost místa");
    freeDisk();
    expect(await logIn(third, "Odložit")).toEqual(["Boris 1"]);
    expect(await logIn(next, "Spojit")).toEqual(["Anna 1"]);
    await applyLocal([{ key: "p:1" }]);
    expect(await logIn(next, "Spojit"), "what was deleted since stays so").toEqual([]);

    expect(await logIn(forgotten, "Odložit")).toEqual(["Anna 1"]);
    expect(await logIn(next, "Odložit")).toEqual([]);
    expect(await logIn(forgotten, "Odložit")).toEqual(["Anna 1"]);
    expect(await logIn(third, "Odložit")).toEqual(["Boris 1"]);
    expect(await hasPutAside(), "nobody will be asked again").toBe(false);
    await applyLocal([{ key: "p:1" }]);
    expect(await logIn(next, "Spojit"), "Anna has been back").toEqual([]);
  }));

test.each([
  ["Odložit", "Boris", false],
  ["Odložit", "Anna", false],
  ["Spojit", "Boris", false],
  ["Spojit", "Anna", false],
  ["Odložit", "Boris", true],
  ["Odložit", "Anna", true],
  ["Spojit", "Boris", true],
  ["Spojit", "Anna", true],
])(
  "%s: a login that breaks off at any step, on a full disk or with its page, loses and mixes nothing; then comes %s; with a power cut: %s",
  async (choice, next, isPowerCut) => {
    const keys = { Anna: await trialAccount([]), Boris: await trialAccount([]) };
    const logIn = (name: string) => handOver(keys[name as "Anna"], name);
    const all = (name: string, id: number) => ({
      ...Object.fromEntries(Object.values(KINDS).map((make) => make(id, `${name} ${id}`))),
      "x:customers": [customer(`${name} ${id}`)],
      "x:profile": { shopName: `${name} ${id}` },
    });
    let left = Number.POSITIVE_INFINITY;
    const step = () => {
      if (--left < 0) throw new Error("Broken off");
    };
    const { transaction } = IDBDatabase.prototype;
    vi.spyOn(IDBDatabase.prototype, "transaction").mockImplementation(function (this: IDBDatabase, ...how) {
      step();
      return transaction.apply(this, how);
    });
    let isThrough = false;
    for (let steps = 0; !isThrough; steps += 3) {
      await trialDevice().on(async () => {
        const { setItem } = localStorage;
        localStorage.setItem = (...entry) => {
          step();
          setItem(...entry);
        };
        await logIn("Boris");
        await write(all("Boris", 2));
        await logIn("Anna");
        await write(all("Anna", 1));
        answer.next = choice;
        const losePower = rememberSettings();
        left = steps;
        isThrough = await logIn("Boris").then(
          () => true,
          () => false,
        );
        left = Number.POSITIVE_INFINITY;
        if (isPowerCut) {
          losePower();
          await recoverOwner();
          if (getSyncKey())
            expect([getSyncKey(), await made()], `after ${steps} steps`).toEqual([keys.Anna, ["Anna 1"]]);
        }
        if (next === "Anna") answer.next = "Odložit";
        await logIn(next);
        answer.next = "Odložit";
        const isJoined = choice === "Spojit" && next === "Boris";
        expect(await made(), `after ${steps} steps`).toEqual(
          isJoined ? ["Anna 1", "Boris 2"] : [next === "Anna" ? "Anna 1" : "Boris 2"],
        );
        await logIn("Anna");
        expect(await collectLocal(), `after ${steps} steps`).toEqual(all("Anna", 1));
      });
    }
  },
);

test("a power cut undoes no logout, and after one soon after the login nothing comes back that was deleted elsewhere", async () => {
  const [pc, phone] = [trialDevice(), trialDevice()];
  const key = await trialAccount([phone]);
  const [first, second] = [KINDS.project?.(1, "Anna 1"), KINDS.part?.(2, "Anna 2")] as [RecordKey, object][];
  await phone.on(() => write(Object.fromEntries([first, second] as [RecordKey, object][])));
  await phone.sync();
  const loseLogin = await pc.on(async () => rememberSettings());
  await pc.on(() => handOver(key, "Anna"));
  await pc.sync();
  await phone.on(() => applyLocal([{ key: "p:1" }]));
  await phone.sync();
  await pc.on(async () => {
    loseLogin();
    await recoverOwner();
    expect(getSyncKey()).toBe("");
    await handOver(key, "Anna");
  });
  await pc.sync();
  expect(await pc.on(made)).toEqual(["Anna 2"]);
  await pc.on(async () => {
    const loseLogout = rememberSettings();
    await noteLeaving();
    forgetAccount();
    loseLogout();
    await recoverOwner();
    expect(getSyncKey()).toBe("");
  });
});

test.each([
  ["before the logout", true],
  ["after the logout", true],
  ["before the logout", false],
  ["after the logout", false],
])("a disk that is full since %s keeps its owner neither in nor out; noted as such: %s", (since, isNoted) =>
  trialDevice().on(async () => {
    const words = new Map<string, string>();
    vi.stubGlobal("sessionStorage", { setItem: (name: string, text: string) => words.set(name, text) });
    const [key, other] = await Promise.all([trialAccount([]), trialAccount([])]);
    await handOver(key, "Anna");
    await write(Object.fromEntries([KINDS.project?.(1, "Anna 1") as [RecordKey, object]]));
    if (!isNoted) {
      const db = await openProjectsDb();
      await db.delete("settings", "holder");
      db.close();
    }
    let freeDisk = since === "before the logout" ? fillDisk() : () => {};
    await noteLeaving();
    forgetAccount();
    await recoverOwner();
    expect([getSyncKey(), ...words]).toEqual([""]);
    freeDisk();
    freeDisk = fillDisk();
    await expect(handOver(other, "Boris")).rejects.toThrow("není v zařízení dost místa");
    await handOver(key, "Anna");
    await recoverOwner();
    expect([getSyncKey(), await made()]).toEqual([key, ["Anna 1"]]);
    freeDisk();
  }),
);

test("after an update from a version that had the base among the settings, what was deleted elsewhere stays deleted", async () => {
  const [pc, phone] = [trialDevice(), trialDevice()];
  const key = await trialAccount([phone]);
  await pc.on(() => handOver(key, "Anna"));
  await pc.on(() => write(Object.fromEntries([KINDS.project?.(1, "Anna 1") as [RecordKey, object]])));
  for (const device of [pc, phone]) await device.sync();
  await phone.on(() => applyLocal([{ key: "p:1" }]));
  await phone.sync();
  await pc.on(async () => {
    const db = await openProjectsDb();
    const { base } = (await db.get("settings", "nextSyncBase")) as { base: SyncBase };
    const { account: _, hashes, ...rest } = base;
    localStorage.setItem("trelmo-sync-base", JSON.stringify({ v: 2, ...rest, hashes: Object.fromEntries(hashes) }));
    for (const row of ["nextSyncBase", "holder"]) await db.delete("settings", row);
    db.close();
    await recoverOwner();
  });
  await pc.sync();
  expect(await pc.on(made)).toEqual([]);
});

test("who joins another person's records with their own keeps both, hears what gave way, and takes nothing from the other", async () => {
  const [anna, boris] = await Promise.all([trialAccount([]), trialAccount([])]);
  const device = trialDevice();
  const extra = (id: string, name: string, stock: number) => ({ id, name, priceCents: 100, stock, uses: [] });
  const spool = { id: 7, label: "Černá", material: "PLA", net: 1, left: 1, priceCents: 1 };
  const model = (name: string) => ({ bodies: [sampleBody({ name })], photoDraft: null });
  const project = (name: string, minute: number) => {
    const updatedAt = `2030-01-01T12:0${minute}:00.000Z`;
    return { id: "a", name: "Držák", parentId: null, createdAt: time, updatedAt, document: model(name) };
  };
  await device.on(async () => {
    await handOver(boris, "Boris");
    await write({
      "s:spools:7": { ...spool, note: "Borisova", _mod: 1 },
      "p:a": project("Boris", 1),
      "x:customers": [customer("Novák"), { ...customer("Dvořák"), phone: "111" }],
      "x:extras": [extra("m", "Magnet", 5), extra("b", "Šroub", 9)],
      "x:profile": { currency: "CZK", shopName: "U Borise", labor: 1 },
    });
    await handOver(anna, "Anna");
    expect(await collectLocal()).toEqual({});
    await write({
      "s:spools:7": { ...spool, note: "Annina", _mod: 2 },
      "s:spools:8": { ...spool, id: 8, _mod: 2 },
      "p:a": project("Anna", 2),
      "x:customers": [customer("Svoboda"), { ...customer("Dvořák"), phone: "222" }],
      "x:extras": [extra("m", "Magnet", 7), extra("a", "Matka", 3)],
      "x:profile": { currency: "CZK", shopName: "U Anny", contact: "anna@example.org" },
    });
    const before = await collectLocal();

    answer.next = "Spojit";
    const disputes = await handOver(boris, "Boris");
    answer.next = "Odložit";
    const joined = await collectLocal();
    const names = (key: RecordKey) => (joined[key] as { name: string }[]).map(({ name }) => name).sort();
    expect(Object.keys(joined).sort()).toEqual(Object.keys(before).sort());
    expect(names("x:customers")).toEqual(["Dvořák", "Novák", "Svoboda"]);
    expect(names("x:extras")).toEqual(["Magnet", "Matka", "Šroub"]);
    expect(joined["x:profile"]).toMatchObject({ shopName: "U Borise", labor: 1, contact: "anna@example.org" });
    expect(disputes.map(({ key, path }) => `${key} ${path.at(-1)}`).sort()).toEqual([
      "p:a document",
      "s:spools:7 note",
      "x:customers phone",
      "x:extras stock",
      "x:profile shopName",
    ]);
    const db = await openProjectsDb();
    expect((await versionsOf(db, "a")).map(({ document }) => document)).toEqual([model("Boris")]);
    db.close();

    await device.sync();
    const phone = trialDevice();
    await phone.on(() => handOver(boris, "Boris"));
    await phone.sync();
    expect(await phone.on(collectLocal)).toEqual(joined);

    await handOver(anna, "Anna");
    expect(await collectLocal()).toEqual(before);
  });
});
