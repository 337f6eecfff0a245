import { beforeEach, expect, test } from "vitest";
import type { FullEditor, ReducedEditor } from "../../editor/editor-interface.ts";
import type { Body } from "../model/types.ts";
import { createHandOffs } from "./hand-offs.ts";
import type { Session } from "./session.ts";

const part = (name: string) => ({ id: name, name }) as Body;
const steps: string[] = [];
const step =
  (name: string) =>
  async (...given: unknown[]) => {
    steps.push([name, ...given.map((value) => JSON.stringify(value))].join(" "));
  };

const session = {
  join: (task: () => unknown) => task(),
  getProject: () => ({ id: "open" }),
  flush: step("flush"),
  show: step("show"),
  openNew: step("openNew"),
} as unknown as Session;
const editor = {
  available: true,
  insertMesh: step("insertMesh"),
  insertParts: step("insertParts"),
  upsertPhotoBody: step("upsertPhotoBody"),
} as unknown as FullEditor;

beforeEach(() => {
  steps.length = 0;
});

test("imported parts reach the project that they were meant for", async () => {
  const { insert } = createHandOffs(session, editor);
  await insert(part("a"), "open");
  await insert([part("a"), part("b")], "open");
  await insert([part("a"), part("b")], "new");
  expect(steps.filter((name) => !/^(flush|show)/.test(name))).toEqual([
    'insertMesh {"id":"a","name":"a"}',
    'insertParts [{"id":"a","name":"a"},{"id":"b","name":"b"}]',
    'openNew {"name":"a","document":{"bodies":[{"id":"a","name":"a"},{"id":"b","name":"b"}],"photoDraft":null}}',
  ]);
  await expect(insert(part("a"), "closed")).rejects.toThrow("Původní projekt už není otevřený.");
});

test("a part from a photo is saved before the editor shows it, and only in its own project", async () => {
  const { onCreate } = createHandOffs(session, editor);
  await onCreate(part("a"), "open");
  expect(steps).toEqual(["flush", 'upsertPhotoBody {"id":"a","name":"a"}', "flush", 'show "editor"']);
  await expect(onCreate(part("a"), "closed")).rejects.toThrow("Projekt se změnil.");
  const without3D = createHandOffs(session, { available: false } as ReducedEditor);
  await expect(without3D.onCreate(part("a"), "open")).rejects.toThrow("3D zobrazení není dostupné.");
});
