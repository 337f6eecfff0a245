/** Projects as earlier versions of the app write them, maybe at this moment in another window. */
import "fake-indexeddb/auto";
import { IDBFactory } from "fake-indexeddb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { sampleBody } from "../model/body-samples.ts";
import type { ProjectDocument, RecoverySnapshot } from "../model/types.ts";
import { listAll, type ProjectRepository } from "./projects.ts";
import { openProjectsDb, type ProjectsDb } from "./projects-db.ts";
import { createRepository } from "./stored-projects.ts";

let db: ProjectsDb;
let store: ProjectRepository;
afterEach(() => vi.unstubAllGlobals());
beforeEach(async () => {
  vi.stubGlobal("indexedDB", new IDBFactory());
  db = await openProjectsDb();
  store = createRepository(db);
});

/** All have the same large text, such as that of a mesh, which is stored once. */
const image = `data:image/jpeg;base64,${"AAAA".repeat(5000)}`;
const underlay = { image, visible: true, width: 10, depth: 10, x: 0, z: 0, angle: 0, opacity: 50 };
const model = (name: string): ProjectDocument => ({ bodies: [sampleBody({ name })], photoDraft: null, underlay });
const time = (minute: number) => new Date(Date.UTC(2026, 0, 1, 12, minute)).toISOString();

interface EarlierProject {
  id: string;
  name: string;
  parentId: null;
  createdAt: string;
  updatedAt: string;
  revision: number;
  document: ProjectDocument;
  thumbnail: string;
  thumbnailVersion: number;
  recovery: RecoverySnapshot[];
}

const earlier = (id: string, versions: number): EarlierProject => ({
  id,
  name: `Projekt ${id}`,
  parentId: null,
  createdAt: time(0),
  updatedAt: time(versions),
  revision: versions + 1,
  document: model(String(versions)),
  thumbnail: "data:,",
  thumbnailVersion: 2,
  recovery: Array.from({ length: versions }, (_, index) => versions - 1 - index).map((minute) => ({
    savedAt: time(minute),
    document: model(String(minute)),
  })),
});

/** What the earlier code does on a save. */
async function saveAsEarlier(id: string, name: string) {
  const stored = (await db.get("projects", id)) as EarlierProject;
  const replaced = { savedAt: stored.updatedAt, document: stored.document };
  const revision = stored.revision + 1;
  const recovery = [replaced, ...stored.recovery].slice(0, 8);
  await db.put("projects", { ...stored, revision, updatedAt: time(revision - 1), document: model(name), recovery });
}

async function versionsOf(id: string) {
  const documents = (await store.savedVersions(id)).map((version) => store.savedVersion(id, version));
  return (await Promise.all(documents)).map((document) => {
    expect(document?.underlay).toEqual(underlay);
    return document?.bodies[0]?.name;
  });
}

test("a project keeps its state, its versions and its picture, and a large text is stored once", async () => {
  await db.put("projects", earlier("a", 8));
  const before = await versionsOf("a");
  expect(before).toEqual([..."76543210"]);
  expect(await listAll(store)).toMatchObject([{ id: "a", bodyCount: 1, thumbnail: "data:,", thumbnailVersion: 2 }]);
  expect(await db.get("projects", "a")).toEqual({ ...earlier("a", 8), recovery: [] });
  expect(await versionsOf("a")).toEqual(before);
  const values = await db.getAll("settings");
  expect(values.filter((value) => value === image)).toHaveLength(1);

  const saved = await store.save("a", 9, { document: { ...model("9"), underlay: null } });
  expect(saved).toMatchObject({ revision: 10, thumbnailVersion: 0 });
  expect(await versionsOf("a")).toEqual([..."87654321"]);
  await store.remove("a");
  expect((await db.getAllKeys("settings")).filter((key) => Array.isArray(key))).toEqual([]);
});

test("a window with the earlier code goes on saving, and nothing that either has saved is lost", async () => {
  await db.put("projects", earlier("a", 1));
  await listAll(store);
  await saveAsEarlier("a", "2");
  await saveAsEarlier("a", "3");
  expect(await versionsOf("a")).toEqual([..."210"]);
  await expect(store.save("a", 2, { document: model("x") })).rejects.toThrow("v jiné kartě");

  expect(await store.get("a")).toMatchObject({ revision: 4, document: model("3") });
  expect((await listAll(store))[0]).toMatchObject({ revision: 4, updatedAt: time(3) });
  await store.save("a", 4, { document: model("4") });
  await saveAsEarlier("a", "5");
  await store.save("a", 6, { document: model("6") });
  expect(await versionsOf("a")).toEqual([..."543210"]);

  await db.delete("projects", "a");
  await db.put("projects", earlier("b", 0));
  expect((await listAll(store)).map(({ id }) => id)).toEqual(["b"]);
  expect((await db.getAllKeys("settings")).flat()).not.toContain("a");
});

test("a project without the list of versions can be saved, and a full disk hides none", async () => {
  const { recovery, ...bare } = earlier("a", 0);
  await db.put("projects", bare);
  await store.save("a", 1, { document: model("1") });
  expect(await versionsOf("a")).toEqual(["0"]);

  await db.put("projects", earlier("b", 3));
  store = createRepository(await openProjectsDb());
  const full = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
    throw new DOMException("Full", "QuotaExceededError");
  });
  expect((await listAll(store)).map(({ id }) => id).toSorted()).toEqual(["a", "b"]);
  expect((await listAll(store)).map(({ id }) => id).toSorted()).toEqual(["a", "b"]);
  expect((await store.get("b"))?.document).toEqual(model("3"));
  expect(await store.card("b")).toMatchObject({ revision: 4 });
  expect(await versionsOf("b")).toEqual([..."210"]);
  expect(await store.migrate("[]")).toBe(false);
  // A small write could make the browser clear everything.
  expect(full.mock.calls.map(([value]) => value instanceof Uint8Array)).not.toContain(false);
  await expect(store.save("b", 4, { document: model("4") })).rejects.toThrow("volné místo");
  full.mockRestore();
  await store.save("b", 4, { document: model("4") });
  expect(await versionsOf("b")).toEqual([..."3210"]);
});
