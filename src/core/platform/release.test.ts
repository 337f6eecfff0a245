import { expect, test } from "vitest";
import { isNewer } from "./release.ts";

test.each([
  [{ versionCode: 56, version: "2.40.1" }, true],
  [{ versionCode: 55, version: "2.40.2" }, true],
  [{ versionCode: 54, version: "2.40" }, false],
  [{ version: "2.41" }, true],
  [{ version: "2.40.1.1" }, true],
  [{ version: "2.40.1" }, false],
  [{ version: "2.40.beta" }, false],
  [{ versionCode: "56" }, false],
  [[], false],
  [null, false],
])("%j is newer than this version: %s", (manifest, newer) => {
  expect(isNewer(manifest)).toBe(newer);
});
