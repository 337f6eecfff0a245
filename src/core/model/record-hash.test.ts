import { expect, test } from "vitest";
import { hashRecord, hashString, stableJson } from "./record-hash.ts";

test("the hash is the one that every device has stored", () => {
  expect(hashString("abc")).toBe("1dtlchkfkb1");
  expect(hashRecord(undefined)).toBeNull();
  expect(hashRecord(null)).toBe(hashString("null"));
});

test("two records with the same members are equal in any order", () => {
  expect(stableJson({ c: [undefined], b: 1, a: undefined })).toBe('{"b":1,"c":[null]}');
  expect(hashRecord({ a: { x: 1, y: 2 }, b: "é" })).toBe(hashRecord({ b: "é", a: { y: 2, x: 1 } }));
  expect(hashRecord({ a: 1 })).not.toBe(hashRecord({ a: 2 }));
});
