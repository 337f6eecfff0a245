import { expect, test } from "vitest";
import { hashRecord } from "../../core/model/record-hash.ts";
import { stampOf } from "../../core/model/shared-records.ts";
import { mergeChanges } from "./merge.ts";

const OLD = { text: "old", _mod: 1 };
const MINE = { text: "mine", _mod: 5 };
const SAME_TIME = { text: "theirs", _mod: 5 };
const LATER = { text: "theirs", _mod: 6 };
const NOTHING = { writes: [], sends: [], conflicts: 0, losers: [], overruled: 0, held: 0 };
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
  overruled?: number;
  held?: number;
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
  [
    "edited on both, theirs later",
    { base: OLD, local: MINE, remote: LATER, writes: [LATER], conflicts: 1, overruled: 1 },
  ],
  [
    "edited on both at the same time",
    { base: OLD, local: MINE, remote: SAME_TIME, sends: [MINE], conflicts: 1, losers: [SAME_TIME] },
  ],
  ["being edited here, new there", { base: OLD, local: OLD, remote: LATER, isProtected: true, held: 1 }],
  ["being edited here, edited on both", { base: OLD, local: MINE, remote: SAME_TIME, isProtected: true, held: 1 }],
  ["being edited here, unchanged there", { base: OLD, local: MINE, isProtected: true, sends: [MINE] }],
])("%s", (_, { base, local, isProtected, ...given }) => {
  const merge = mergeChanges(
    new Map(local && [["k", stampOf(local)]]),
    new Map("remote" in given ? [["k", given.remote]] : []),
    new Map(base && [["k", hashRecord(base) ?? ""]]),
    new Set(isProtected ? ["k"] : []),
  );
  const values = (changes: readonly { value?: unknown }[]) => changes.map(({ value }) => value);
  const { remote: _remote, ...expected } = { ...NOTHING, ...given };
  expect({
    writes: values(merge.localChanges),
    sends: merge.push.map(() => local),
    conflicts: merge.conflicts.length,
    losers: values(merge.losers),
    overruled: merge.overruled.size,
    held: merge.held.size,
  }).toEqual(expected);
});
