import "fake-indexeddb/auto";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { PROFILE } from "../model/record-joins.ts";
import { recoverSettings } from "./settings-copy.ts";
import { keptWork } from "./unfinished-work.ts";
import { loadWorkshopSetting, saveWorkshopSetting } from "./workshop-settings.ts";

const stored = new Map<string, string>();

beforeEach(() => {
  vi.stubGlobal("window", new EventTarget());
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  });
});
afterEach(() => vi.unstubAllGlobals());

test("the workshop's card is there after a page that was killed before the browser had stored it", async () => {
  saveWorkshopSetting(PROFILE, { shopName: "Dílna" });
  const early = new Map(stored);
  saveWorkshopSetting(PROFILE, { shopName: "Dílna u lesa" });
  await vi.waitFor(async () => expect(await keptWork(["workshop", "settings"])).toMatchObject({ changes: 2 }));

  stored.clear();
  for (const entry of early) stored.set(...entry);
  await recoverSettings();
  expect(loadWorkshopSetting(PROFILE)).toEqual({ shopName: "Dílna u lesa" });

  // A copy that has fallen behind brings nothing back.
  stored.set("trelmo-print-profile", '{"shopName":"Jinde"}');
  await recoverSettings();
  expect(loadWorkshopSetting(PROFILE)).toEqual({ shopName: "Jinde" });
});
