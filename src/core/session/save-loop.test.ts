import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { sampleBody } from "../model/body-samples.ts";
import { Refusal } from "../model/refusal.ts";
import type { ProjectDocument, ProjectRecord } from "../model/types.ts";
import { createSaveLoop, type ProjectStore } from "./save-loop.ts";

const model = (...names: string[]) =>
  ({ bodies: names.map((name) => sampleBody({ id: name, name })), photoDraft: null }) satisfies ProjectDocument;
const project = (id: string) =>
  ({ id, name: id, revision: 1, document: model(), recovery: [] }) as unknown as ProjectRecord;

/** A store of two projects; every answer takes 100 ms. */
function fakeStore() {
  const stored = new Map([project("a"), project("b")].map((record) => [record.id, record]));
  const after100ms = () => new Promise((done) => setTimeout(done, 100));
  return {
    stored,
    get: vi.fn<ProjectStore["get"]>(async (id) => {
      const record = stored.get(id);
      await after100ms();
      return record && { ...record };
    }),
    save: vi.fn<ProjectStore["save"]>(async (id, revision, patch) => {
      await after100ms();
      const record = stored.get(id);
      if (record?.revision !== revision) throw new Refusal("stale", { reason: "stale" });
      const saved = { ...record, ...patch, revision: revision + 1 };
      stored.set(id, saved);
      return { ...saved };
    }),
  };
}

let store: ReturnType<typeof fakeStore>;
let loop: ReturnType<typeof createSaveLoop>;
const failed = vi.fn();
const joined = vi.fn();

beforeEach(async () => {
  vi.useFakeTimers();
  failed.mockReset();
  joined.mockReset();
  store = fakeStore();
  loop = createSaveLoop(store, { changed() {}, failed, joined });
  loop.replace(project("a"));
});
afterEach(() => vi.useRealTimers());

const savedNames = () =>
  store.save.mock.calls.map(([, , { document }]) => document?.bodies.map(({ name }) => name).join());

test("a burst of edits is saved once, 350 ms after the last", async () => {
  for (const name of ["1", "2", "3"]) {
    loop.edit(model(name));
    await vi.advanceTimersByTimeAsync(100);
  }
  await vi.advanceTimersByTimeAsync(249);
  expect(store.save).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(101);
  expect(store.save.mock.calls, "a save is no renaming").toEqual([["a", 1, { document: model("3") }]]);
  expect(loop.state).toBe("saved");
  loop.edit(model("3"));
  expect(loop.state).toBe("saved");
});

test("an edit made during a save, or during a renaming, is saved right after it", async () => {
  loop.edit(model("1"));
  const flushed = loop.flush();
  await vi.advanceTimersByTimeAsync(50);
  loop.edit(model("2"));
  await vi.advanceTimersByTimeAsync(150);
  await flushed;
  expect(savedNames()).toEqual(["1", "2"]);

  const renamed = loop.rename("new name");
  loop.edit(model("3"));
  const both = Promise.all([renamed, loop.flush()]);
  await vi.advanceTimersByTimeAsync(200);
  await both;
  expect(store.stored.get("a")).toMatchObject({ name: "new name", revision: 5, document: model("3") });
  expect(loop.project).toMatchObject({ name: "new name", revision: 5 });
});

test("a refused save keeps the edits until the stored state is taken", async () => {
  store.stored.set("a", { ...project("a"), revision: 7, document: model("other window") });
  store.save.mockRejectedValue(new Refusal("full"));
  loop.edit(model("mine"));
  await vi.advanceTimersByTimeAsync(450);
  expect(failed).toHaveBeenCalledOnce();
  expect(loop).toMatchObject({ state: "refused", refusal: "full", project: { document: model("mine") } });
  const next = loop.open("b");
  const refused = expect(next).rejects.toThrow("full");
  await vi.advanceTimersByTimeAsync(100);
  await refused;

  const reverted = loop.revert();
  await vi.advanceTimersByTimeAsync(100);
  await reverted;
  expect(loop).toMatchObject({ state: "saved", project: { revision: 7, document: model("other window") } });
  expect(loop.refusal).toBeUndefined();
});

test("edits made while another project is read are saved before it opens", async () => {
  const opened = loop.open("b");
  await vi.advanceTimersByTimeAsync(50);
  loop.edit(model("late"));
  await vi.advanceTimersByTimeAsync(1000);
  await opened;
  expect(loop.project?.id).toBe("b");
  expect(store.stored.get("a")?.document).toEqual(model("late"));
});

test("the answer to a save says nothing about a project that was opened meanwhile", async () => {
  loop.edit(model("1"));
  void loop.flush();
  await vi.advanceTimersByTimeAsync(50);
  loop.replace(project("b"));
  loop.edit(model("2"));
  await vi.advanceTimersByTimeAsync(60);
  expect(loop).toMatchObject({ state: "pending", project: { id: "b", name: "b", revision: 1 } });
  await vi.advanceTimersByTimeAsync(500);
  expect(loop).toMatchObject({ state: "saved", project: { id: "b", revision: 2 } });
  expect(store.stored.get("a")?.document).toEqual(model("1"));
});

test("another window's state replaces the open project, which stays the same record", async () => {
  const fresh = { ...project("a"), revision: 2, name: "theirs", document: model("theirs") };
  store.stored.set("a", fresh);
  const open = loop.project;
  const refreshed = loop.refresh();
  await vi.advanceTimersByTimeAsync(100);
  expect(await refreshed).toBe(true);
  expect(loop.project).toBe(open);
  expect(open).toEqual(fresh);
});

test("what was edited here on an older state is joined with what other windows have saved, again and again", async () => {
  loop.replace({ ...project("a"), document: model("old") });
  const inStore = () => store.stored.get("a")?.document.bodies.map(({ name }) => name);
  store.stored.set("a", { ...project("a"), revision: 7, name: "theirs", document: model("old", "theirs") });
  loop.edit(model("old", "mine"));
  await vi.advanceTimersByTimeAsync(1000);
  expect(inStore()).toEqual(["old", "mine", "theirs"]);
  expect(joined).toHaveBeenLastCalledWith([]);
  // The tools still show the state without the other window's part.
  loop.edit(model("mine", "more"));
  await vi.advanceTimersByTimeAsync(1000);
  expect(inStore()).toEqual(["mine", "more", "theirs"]);

  const renamed = loop.rename("new name");
  await vi.advanceTimersByTimeAsync(1000);
  await renamed;
  const refreshed = loop.refresh();
  await vi.advanceTimersByTimeAsync(100);
  expect(await refreshed).toBe(true);
  expect(loop).toMatchObject({
    state: "saved",
    project: { name: "new name", document: model("mine", "more", "theirs") },
  });
  expect(failed).not.toHaveBeenCalled();
});

test("of a part that was changed in two windows the later edit stands, and the person is told", async () => {
  const colored = (color: string) => ({ bodies: [sampleBody({ id: "x", color })], photoDraft: null });
  loop.replace({ ...project("a"), document: colored("#000000") });
  store.stored.set("a", { ...project("a"), revision: 2, document: colored("#111111") });
  loop.edit(colored("#222222"));
  await vi.advanceTimersByTimeAsync(1000);
  expect(store.stored.get("a")?.document).toEqual(colored("#222222"));
  expect(joined).toHaveBeenCalledExactlyOnceWith([expect.objectContaining({ stands: "#222222", lost: "#111111" })]);
});
