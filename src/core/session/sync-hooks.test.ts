import { afterEach, expect, test, vi } from "vitest";
import type { ProjectRepository } from "../store/projects.ts";
import { noticeWrites } from "../store/write-notice.ts";
import type { Session } from "./session.ts";
import { syncHooks } from "./sync-hooks.ts";

afterEach(() => vi.unstubAllGlobals());

test.each([
  ["saved and looked at", false, "editor", null, []],
  ["with unsaved edits", true, "projects", null, ["p:a"]],
  ["with a part that is being dragged", false, "editor", {}, ["p:a"]],
  ["behind a dialog of another screen", false, "projects", {}, []],
])("a sync pass and the open project, %s", (_, isUnsaved, screen, inHand, kept) => {
  vi.stubGlobal("document", { querySelector: () => inHand });
  const session = { getProject: () => ({ id: "a" }), isUnsaved: () => isUnsaved, screen: () => screen };
  expect(syncHooks(session as unknown as Session, () => {}).protectedKeys()).toEqual(kept);
});

test("sync, backup and other windows learn of every write, but not of pictures", async () => {
  const written = vi.fn();
  const answer = async () => ({ id: "a" });
  const names = ["create", "save", "remove", "saveToLibrary", "editLibraryItem", "cacheThumbnail", "get"] as const;
  const store = noticeWrites(Object.fromEntries(names.map((name) => [name, answer])) as never, written);
  for (const name of names) await (store[name] as (id: string) => Promise<unknown>)("a");
  expect(written.mock.calls.flat()).toEqual(["p:a", "p:a", "p:a", "l:a", "l:a"]);
  await expect(
    noticeWrites({ save: () => Promise.reject(new Error("full")) } as unknown as ProjectRepository, written).save(
      "a",
      1,
      {},
    ),
  ).rejects.toThrow("full");
  expect(written).toHaveBeenCalledTimes(5);
});
