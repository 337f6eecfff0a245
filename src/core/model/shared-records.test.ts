import { expect, test } from "vitest";
import { recordTime } from "./shared-records.ts";

test("a record's time is that of its last change", () => {
  expect(recordTime({ _mod: 5, updatedAt: "2030-01-01T00:00:00.000Z" })).toBe(5);
  expect(recordTime({ savedAt: "1970-01-01T00:00:01.000Z", createdAt: "2030-01-01" })).toBe(1000);
  expect(recordTime({ updatedAt: "včera" })).toBe(0);
  expect(recordTime(undefined)).toBe(0);
});
