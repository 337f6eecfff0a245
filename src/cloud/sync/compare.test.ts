import { expect, test } from "vitest";
import { hashRecord } from "../../core/model/record-hash.ts";
import { stampOf } from "../../core/model/shared-records.ts";
import { compare } from "./compare.ts";

const OLD = { text: "old", _mod: 1 };
const MINE = { text: "mine", _mod: 5 };
const THEIRS = { text: "theirs", _mod: 6 };
const gone = undefined;

interface Case {
  base?: object;
  local?: object;
  /** A member that is there but undefined: deleted on the server. */
  remote?: object | undefined;
  isProtected?: boolean;
}

test.each<[string, Case, string]>([
  ["deleted on both sides", { base: OLD, remote: gone }, ""],
  ["the same edit on both sides", { base: OLD, local: MINE, remote: { _mod: 5, text: "mine" } }, ""],
  ["new here", { local: MINE }, "send"],
  ["new there", { remote: THEIRS }, "take"],
  ["edited here", { base: OLD, local: MINE }, "send"],
  ["edited there", { base: OLD, local: OLD, remote: THEIRS }, "take"],
  ["deleted here", { base: OLD }, "send"],
  ["deleted there", { base: OLD, local: OLD, remote: gone }, "take"],
  ["deleted here, edited there", { base: OLD, remote: THEIRS }, "take revived"],
  ["edited here, deleted there", { base: OLD, local: MINE, remote: gone }, "send revived"],
  ["edited on both sides", { base: OLD, local: MINE, remote: THEIRS }, "join"],
  ["being edited here, new there", { base: OLD, local: OLD, remote: THEIRS, isProtected: true }, "held"],
  ["being edited here, edited on both", { base: OLD, local: MINE, remote: THEIRS, isProtected: true }, "held"],
  ["being edited here, unchanged there", { base: OLD, local: MINE, isProtected: true }, "send"],
])("%s", (_, { base, local, isProtected, ...given }, expected) => {
  const { held, ...compared } = compare(
    new Map(local && [["k", stampOf(local)]]),
    new Map("remote" in given ? [["k", given.remote]] : []),
    new Map(base && [["k", hashRecord(base) ?? ""]]),
    new Set(isProtected ? ["k"] : []),
  );
  const done = { ...compared, held: [...held] };
  const names = Object.entries(done).flatMap(([name, keys]) => (keys.length ? [name] : []));
  expect(names.join(" ")).toBe(expected);
  if (compared.take[0]) expect(compared.take[0].value).toBe(given.remote);
});
