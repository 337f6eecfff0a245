import "fake-indexeddb/auto";
import { IDBFactory } from "fake-indexeddb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Body, ProjectDocument, ProjectRecord } from "../model/types.ts";
import { listAll, type ProjectRepository } from "./projects.ts";
import { openProjectsDb } from "./projects-db.ts";
import { createRepository } from "./stored-projects.ts";

let store: ProjectRepository;
afterEach(() => vi.unstubAllGlobals());
beforeEach(async () => {
  vi.stubGlobal("indexedDB", new IDBFactory());
  store = createRepository(await openProjectsDb());
});

const body = (id: string): Body => ({
  id,
  type: "box",
  name: id,
  color: "#33aa77",
  size: [10, 10, 10],
  pos: [0, 5, 0],
  rot: [0, 0, 0],
});
const model = (...ids: string[]): ProjectDocument => ({ bodies: ids.map(body), photoDraft: null });
const STALE = /v jiné kartě/;

test("roots have names of their own, sub-projects need not, and go with their root", async () => {
  const root = await store.create({ name: "box " });
  const second = await store.create({ name: "Box" });
  const child = await store.create({ name: "Box", parentId: root.id });
  expect([root.name, second.name, child.name]).toEqual(["box", "Box(1)", "Box"]);

  const third = await store.create({ name: "Víko" });
  expect((await store.save(third.id, 1, { name: "BOX" })).name).toBe("BOX(2)");
  expect((await store.save(third.id, 2, { name: "  " })).name).toBe("BOX(2)");
  expect((await store.save(second.id, 1, { name: second.name, document: model("a") })).name).toBe("Box(1)");

  await store.remove(root.id);
  expect((await listAll(store)).map(({ name }) => name).toSorted()).toEqual(["BOX(2)", "Box(1)"]);
});

test("what is asked for again, because its answer was lost, is made once", async () => {
  const id = "p";
  const made = await store.create({ id, name: "Box" });
  expect(await store.create({ id, name: "Box" })).toMatchObject(made);
  for (const _ of [1, 2]) await store.storeLibraryParts({ id, name: "Box", tags: [], bodies: model("a").bodies });
  expect(await listAll(store)).toHaveLength(1);
  expect(await store.listLibrary()).toHaveLength(1);
});

test("a save from an old state is refused and changes nothing", async () => {
  const { id } = await store.create({ name: "Držák", document: model("a") });
  await store.save(id, 1, { document: model("a", "b") });
  await expect(store.save(id, 1, { document: model() })).rejects.toThrow(STALE);
  await expect(store.save(id, 2, { document: model("same", "same") })).rejects.toThrow(
    "Model obsahuje neplatné údaje.",
  );
  expect(await store.get(id)).toMatchObject({ revision: 2, document: model("a", "b") });
  await store.remove(id);
  await expect(store.save(id, 2, { name: "Držák" })).rejects.toThrow(STALE);
});

test("the last eight replaced documents stay, the newest first", async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: 0 });
  let project = await store.create({ document: model("0"), thumbnail: "data:,", thumbnailVersion: 3 });
  for (let edit = 1; edit <= 9; edit++) {
    vi.setSystemTime(edit * 1000);
    project = await store.save(project.id, project.revision, { document: model(String(edit)) });
  }
  vi.useRealTimers();
  const versions = await store.savedVersions(project.id);
  const documents = await Promise.all(versions.map((version) => store.savedVersion(project.id, version)));
  expect(documents).toEqual([..."87654321"].map((name) => model(name)));
  expect(versions[0]?.savedAt).toBe("1970-01-01T00:00:08.000Z");
  expect(project).toMatchObject({ thumbnail: "data:,", thumbnailVersion: 0 });

  const again = await store.save(project.id, project.revision, { document: model("9") });
  expect(await store.savedVersions(again.id)).toEqual(versions);
  expect((await store.save(again.id, again.revision, { document: model() })).thumbnail).toBeNull();
});

test("a picture is kept only for the state that it shows", async () => {
  const listed = await store.create({ document: model("a") });
  expect(await store.cacheThumbnail(listed, "data:,1", 5)).toBe(true);
  await store.save(listed.id, 1, { document: model("b") });
  expect(await store.cacheThumbnail(listed, "data:,2", 5)).toBe(false);
  expect(await store.get(listed.id)).toMatchObject({ thumbnail: "data:,1", revision: 2 });
});

test("a project saved to the library again keeps its item and the tags", async () => {
  const { id } = await store.create({ name: "Háček", document: model("a") });
  await store.saveToLibrary(id);
  await store.editLibraryItem(id, "Háček na dveře", ["dílna"]);
  const edited = await store.getLibraryItem(id);
  expect(edited).toMatchObject({ name: "Háček na dveře", tags: ["dílna"] });
  expect(Date.parse(edited?.updatedAt ?? "")).toBeGreaterThanOrEqual(Date.parse(edited?.savedAt ?? ""));

  await store.saveToLibrary(id);
  await store.storeLibraryParts({ name: "Díl", tags: [], bodies: [body("b")] });
  expect((await store.listLibrary()).map(({ name, tags }) => [name, tags])).toEqual(
    expect.arrayContaining([
      ["Háček", ["dílna"]],
      ["Díl", []],
    ]),
  );
  await expect(store.storeLibraryParts({ name: "Nic", tags: [], bodies: [] })).rejects.toThrow("Vyber platné díly.");
  await expect(store.saveToLibrary("gone")).rejects.toThrow("Projekt už neexistuje.");
});

test("the model of the first version becomes a project once", async () => {
  expect(await store.migrate(JSON.stringify([body("old")]))).toBe(true);
  expect(await store.migrate("[]")).toBe(false);
  expect(await listAll(store)).toMatchObject([{ id: "legacy-v1", name: "Můj původní model", bodyCount: 1 }]);
  expect((await store.get("legacy-v1"))?.document).toEqual(model("old"));
});

test("an error of the database is a sentence that says what to do", async () => {
  const project = {
    ...(await store.create({})),
    document: { bodies: [], extra: () => {} },
  } as unknown as ProjectRecord;
  await expect(store.save(project.id, 1, { document: project.document })).rejects.toThrow(
    "Změny se nepodařilo uložit.",
  );
  expect((await store.get(project.id))?.revision).toBe(1);
});

test("a connection makes way for a newer version of the app", async () => {
  const db = await openProjectsDb();
  indexedDB.open("nubrix", 2);
  await vi.waitFor(() => expect(() => db.transaction("projects")).toThrow());
  await expect(store.list()).rejects.toThrow("Změny se nepodařilo uložit.");
});
