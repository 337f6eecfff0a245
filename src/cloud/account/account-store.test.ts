import { expect, test, vi } from "vitest";
import { hasLegacyKey } from "./account-store.ts";

test.each([
  ["no key", {}, false],
  ["a key of the first version", { "trelmo-sync-key": "4f2a-server-made" }, true],
  ["a key of ours", { "trelmo-sync-key": "KX-B1FBZ5-7VFT37-MM6S9Q-PW26KF", "trelmo-sync-version": "2" }, false],
  ["a key of ours whose version could not be stored", { "trelmo-sync-key": "KX-B1FBZ5-7VFT37-MM6S9Q-PW26KF" }, false],
])("%s", (_, stored: Record<string, string>, isLegacy) => {
  vi.stubGlobal("localStorage", { getItem: (key: string) => stored[key] ?? null });
  expect(hasLegacyKey()).toBe(isLegacy);
});
