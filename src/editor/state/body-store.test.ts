/*
 * Exercises the body store through its public methods, together with the list functions that its
 * edits are built from. The tests fill a store with boxes, then edit, select, undo or redo and
 * compare the resulting lists. Edits put a new record in place of a changed one and keep the
 * others, so records taken earlier can stand for the expected state.
 */
import { expect, test } from "vitest";
import { encodePositions } from "../../core/model/mesh-data.ts";
import type { Bodies, Body } from "../../core/model/types.ts";
import { changed, withBody, without } from "./body-edits.ts";
import { createBodyStore } from "./body-store.ts";
import { withPrimitive } from "./new-bodies.ts";

/**
 * Choosing "added" selects each new box, so the last one ends up current, with one step to undo
 * for each box.
 */
function storeWith(count: number) {
  const store = createBodyStore();
  for (let i = 0; i < count; i++) store.edit((bodies) => withPrimitive(bodies, "box"), "added");
  return store;
}
const recolored = (id: string, color: string) => (bodies: Bodies) =>
  withBody(bodies, changed(bodies.find((body) => body.id === id) as Body, { color }));

test("new parts stand on the bed and take turns in four colours", () => {
  const bodies = storeWith(5).bodies();
  expect(bodies[0]).toMatchObject({ name: "Kvádr 1", size: [40, 40, 40], pos: [0, 20, 0], color: "#63b5a0" });
  expect(bodies.map(({ color }) => color)).toEqual(["#63b5a0", "#deb979", "#8fa9c2", "#c78e80", "#63b5a0"]);
});

test("only an accepted edit ends the way forward", () => {
  const store = storeWith(2);
  store.undo();
  // The undone box waits in the redo stack. Neither a refused edit nor one that returns the same
  // list may clear it: in both cases edit leaves before it touches the stacks.
  const before = store.bodies();
  const tooWide = (bodies: Bodies) => bodies.map((body) => changed(body, { size: [2000, 1, 1] }));
  expect(() => store.edit(tooWide, "last", "Moc široké.")).toThrow("Moc široké.");
  expect(store.edit((bodies) => bodies)).toBe(false);
  expect(store.bodies()).toBe(before);
  expect(store.canRedo()).toBe(true);
  store.edit((bodies) => withPrimitive(bodies, "box"));
  expect(store.canRedo()).toBe(false);
  expect(() => storeWith(201)).toThrow("Projekt může mít nejvýše 200 těles");
});

test("fifty steps lead back, and each selects the last part", () => {
  const store = storeWith(3);
  const [first, second] = store.bodies() as [Body, Body];
  store.edit((bodies) => bodies.filter((body) => body !== second), { id: first.id });
  store.undo();
  expect(store.current()).toBe(store.bodies()[2]);
  // Three steps for the boxes and 60 here make 63, of which the newest 50 stay. The oldest one
  // left is the state after ten recolourings, the last with i = 9, hence #000019.
  for (let i = 0; i < 60; i++) store.edit(recolored(first.id, `#0000${10 + i}`));
  let steps = 0;
  while (store.undo()) steps++;
  expect(steps).toBe(50);
  expect(store.bodies()[0]?.color).toBe("#000019");
});

test("heavy projects keep fewer steps back, but always one, and each of them leads forward again", () => {
  // One triangle is repeated 200,000 times: the corner's number is compared with the axis, so the
  // first corner has 0.5 in x, the second in y and the third in z.
  const corners = Float32Array.from({ length: 200_000 * 9 }, (_, i) =>
    Math.floor((i % 9) / 3) === i % 3 ? 0.5 : -0.5,
  );
  const mesh = { encoding: "float32-le", triangles: 200_000, positions: encodePositions(corners) } as const;
  const store = createBodyStore();
  const [box] = storeWith(1).bodies() as [Body];
  store.load([{ ...box, type: "mesh", mesh }]);
  for (let i = 0; i < 9; i++) store.edit(recolored(box.id, `#00000${i}`));
  let steps = 0;
  while (store.undo()) steps++;
  // Each state counts with its whole mesh, although they share it. Three fit into the 32,000,000
  // characters and four don't, so the text of one state must be longer than 8,000,000.
  expect(steps).toBe(3);
  while (store.redo());
  expect(store.bodies()[0]?.color).toBe("#000008");
});

test("while several are ticked, panels and tools mean one of them, whatever is ticked, removed or undone", () => {
  const store = storeWith(3);
  const [a, b, c] = store.bodies() as [Body, Body, Body];
  store.setMultiMode(true);
  expect(store.selectedBodies()).toEqual([c]);
  store.toggle(a.id);
  expect(store.selectedBodies()).toEqual([a, c]);
  store.setSoloMode(true);
  expect(store.shownBodies()).toEqual([a, c]);
  store.toggle(c.id);
  store.toggle(b.id);
  store.toggle(b.id);
  expect([store.current(), store.selectedBodies()]).toEqual([a, [a]]);
  store.toggle(a.id);
  expect([store.current(), store.selectedBodies()]).toEqual([undefined, []]);
  store.toggle(b.id);
  store.toggle(a.id);
  store.edit((bodies) => without(bodies, [a]));
  expect([store.current(), store.selectedBodies()]).toEqual([b, [b]]);
  // The removed part comes back into the list but not into the selection. As b is still selected,
  // undo in this mode doesn't jump to the last body.
  store.undo();
  expect([store.current(), store.selectedBodies()]).toEqual([b, [b]]);
  store.load([c]);
  expect([store.current(), store.selectedBodies()]).toEqual([c, [c]]);
});

test("locked parts stay when several are removed, and say so when there is no other", () => {
  const [a, b, c] = storeWith(3).bodies() as [Body, Body, Body];
  // The removal looks for the very same objects, so this changed record has to stand in both
  // lists; b would not be found.
  const locked = changed(b, { locked: true });
  expect(without([a, locked, c], [a, locked])).toEqual([locked, c]);
  expect(() => without([a, locked, c], [locked])).toThrow("Díl je zamčený");
});

test("with a key held, parts join the selection and leave it", () => {
  const store = storeWith(3);
  const [a, b, c] = store.bodies() as [Body, Body, Body];
  store.toggle(a.id);
  store.toggle(b.id);
  expect(store.selectedBodies()).toEqual([a, b, c]);
  store.toggle(b.id);
  expect(store.selectedBodies()).toEqual([a, c]);
  store.toggle(a.id);
  expect(store.selectedBodies()).toEqual([c]);
  store.toggle(a.id);
  store.select(b.id);
  expect(store.selectedBodies()).toEqual([b]);
});

test("a slow tool finds its part again while only its look has changed", () => {
  const store = storeWith(1);
  const [started] = store.bodies() as [Body];
  store.edit(recolored(started.id, "#123456"));
  expect(store.stillCurrent(started)).toBe(store.current());
  // Fields are compared with ===: a recoloured record still shares its pos array and passes, while
  // a new array counts as a move.
  store.edit((bodies) => bodies.map((body) => changed(body, { pos: [5, 20, 0] })));
  expect(store.stillCurrent(started)).toBeUndefined();
});

test("undo takes back what was done here, and never what another window or device has made of the parts meanwhile", () => {
  const store = storeWith(2);
  const [first, second] = store.bodies() as [Body, Body];
  store.edit(recolored(first.id, "#111111"));
  // This list is made without store.edit, so the cylinder and the new name are no steps here;
  // takeOver works them into the states that undo leads to.
  const theirs = withPrimitive(store.bodies(), "cylinder");
  const [added] = theirs.slice(-1) as [Body];
  store.takeOver(theirs.map((body) => (body.id === second.id ? changed(body, { name: "Víčko" }) : body)));
  const shown = () => store.bodies().map(({ name, color }) => `${name} ${color}`);

  store.undo();
  const lid = `Víčko ${second.color}`;
  expect(shown(), "its own colour").toEqual([`Kvádr 1 ${first.color}`, lid, `${added.name} ${added.color}`]);
  // The second box was added here, so this step removes it, renamed or not, while the cylinder
  // stays.
  store.undo();
  expect(shown(), "its own part").toEqual([`Kvádr 1 ${first.color}`, `${added.name} ${added.color}`]);
  store.redo();
  store.redo();
  expect(shown()).toEqual(["Kvádr 1 #111111", lid, `${added.name} ${added.color}`]);
});
