import "fake-indexeddb/auto";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createDrafts } from "./drafts.ts";
import { recoverStudio, studioOnDisk } from "./studio-store.ts";

const stored = new Map<string, string>();

beforeEach(() => {
  stored.clear();
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
});
afterEach(() => vi.unstubAllGlobals());

test("what was written and given out is there after a page that was killed before the browser had stored it", async () => {
  const drafts = createDrafts(() => ({}));
  drafts.open("invoice");
  const early = new Map(stored);
  drafts.edit({ customerName: "Anna" });
  drafts.issue();
  const { docNumber } = drafts.document;
  drafts.renumber();
  drafts.edit({ customerName: "Bedřich" });
  await studioOnDisk();

  stored.clear();
  for (const entry of early) stored.set(...entry);
  await recoverStudio();
  const later = createDrafts(() => ({}));
  expect(later.document.customerName).toBe("Bedřich");
  later.edit({ docNumber });
  expect(later.issuedBefore()).toMatchObject({ issued: { to: "Anna" } });
  later.reset();
  expect(later.document.docNumber).toMatch(/-003$/);

  // The copy is never newer than what another window has written since.
  await recoverStudio();
  expect(createDrafts(() => ({})).document.customerName).toBe("");
});
