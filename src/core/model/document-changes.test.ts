/*
 * Takes the changes to each next state through a structured clone and rebuilds that state from a
 * separate clone of the known one.
 */
import { expect, test } from "vitest";
import { changesOf, withChanges } from "./document-changes.ts";

/**
 * At 2000 letters a text is over LARGE, so an unchanged one is sent as 0n.
 */
const text = (letter: string) => letter.repeat(2000);
const [a, b, c] = ["a", "b", "c"].map((id) => ({ id, color: "red", mesh: { positions: text(id) }, pos: [1, 2, 3] }));
const known = { bodies: [a, b, c], photoDraft: null, underlay: { image: text("u"), points: [[0, 1], [2]] } };

// For the order, bodies are sent as [2n, 0n], the known places of c and a.
test.each([
  ["nothing", known],
  ["a colour", { ...known, bodies: [a, { ...b, color: "blue" }, c] }],
  ["the order", { ...known, bodies: [c, a] }],
  ["an entry before the others", { ...known, bodies: [{ id: "d", pos: [1] }, a, b, c] }],
  ["a record rebuilt around an old text", { ...known, bodies: [{ ...a, mesh: { positions: `${text("a")}` } }] }],
  ["a section", { bodies: known.bodies, parameters: [{ name: "x", value: 1 }] }],
  ["a list inside", { ...known, underlay: { ...known.underlay, points: [[2], [0, 1], []] } }],
])("a change of %s gives the same document on the other side, without sending what is there", (_, next) => {
  const sent = structuredClone(changesOf(next, known));
  expect(withChanges(sent, structuredClone(known))).toEqual(next);
  // JSON.stringify throws on a bigint, hence the 0; a single text sent again would already break
  // the limit.
  expect(JSON.stringify(sent, (_key, value) => (typeof value === "bigint" ? 0 : value)).length).toBeLessThan(1000);
});

test("a whole document needs no known one", () => {
  expect(withChanges(structuredClone(known), undefined)).toEqual(known);
});
