import { expect, test } from "vitest";
import { hashRecord } from "../../core/model/record-hash.ts";
import { mergeChanges, recordTime } from "./merge.ts";

const OLD = { text: "old", _mod: 1 };
const MINE = { text: "mine", _mod: 5 };
const SAME_TIME = { text: "theirs", _mod: 5 };
const LATER = { text: "theirs", _mod: 6 };
const NOTHING = { writes: [], sends: [], conflicts: 0, losers: [] };
const gone = undefined;

interface Case {
  base?: object;
  local?: object;
  /** A member that is there but undefined: deleted on the server. */
  remote?: object | undefined;
  isProtected?: boolean;
  writes?: unknown[];
  sends?: unknown[];
  conflicts?: number;
  losers?: unknown[];
}

test.each<[string, Case]>([
  ["deleted on both sides", { base: OLD, remote: gone }],
  ["the same edit on both sides", { base: OLD, local: MINE, remote: { _mod: 5, text: "mine" } }],
  ["new here", { local: MINE, sends: [MINE] }],
  ["new there", { remote: LATER, writes: [LATER] }],
  ["edited here", { base: OLD, local: MINE, sends: [MINE] }],
  ["edited there", { base: OLD, local: OLD, remote: LATER, writes: [LATER] }],
  ["deleted here", { base: OLD, sends: [gone] }],
  ["deleted there", { base: OLD, local: OLD, remote: gone, writes: [gone] }],
  ["deleted here, edited there", { base: OLD, remote: LATER, writes: [LATER], conflicts: 1 }],
  ["edited here, deleted there", { base: OLD, local: MINE, remote: gone, sends: [MINE], conflicts: 1 }],
  ["edited on both, theirs later", { base: OLD, local: MINE, remote: LATER, writes: [LATER], conflicts: 1 }],
  [
    "edited on both at the same time",
    { base: OLD, local: MINE, remote: SAME_TIME, sends: [MINE], conflicts: 1, losers: [SAME_TIME] },
  ],
  ["being edited here, new there", { base: OLD, local: OLD, remote: LATER, isProtected: true }],
  ["being edited here, edited on both", { base: OLD, local: MINE, remote: SAME_TIME, isProtected: true }],
  ["being edited here, unchanged there", { base: OLD, local: MINE, isProtected: true, sends: [MINE] }],
])("%s", (_, { base, local, isProtected, ...given }) => {
  const merge = mergeChanges(
    new Map(local && [["k", local]]),
    new Map("remote" in given ? [["k", given.remote]] : []),
    new Map(base && [["k", hashRecord(base) ?? ""]]),
    new Set(isProtected ? ["k"] : []),
  );
  const values = (changes: readonly { value?: unknown }[]) => changes.map(({ value }) => value);
  const { remote: _remote, ...expected } = { ...NOTHING, ...given };
  expect({
    writes: values(merge.localChanges),
    sends: values(merge.push),
    conflicts: merge.conflicts,
    losers: values(merge.losers),
  }).toEqual(expected);
  const { value } = merge.localChanges[0] ?? { value: merge.held.has("k") ? base : local };
  expect(merge.resultHashes.get("k") ?? null).toBe(hashRecord(value));
});

test("a record's time is that of its last change", () => {
  expect(recordTime({ _mod: 5, updatedAt: "2030-01-01T00:00:00.000Z" })).toBe(5);
  expect(recordTime({ savedAt: "1970-01-01T00:00:01.000Z", createdAt: "2030-01-01" })).toBe(1000);
  expect(recordTime({ updatedAt: "včera" })).toBe(0);
  expect(recordTime(undefined)).toBe(0);
});
