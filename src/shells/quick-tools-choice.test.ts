import { beforeEach, expect, test, vi } from "vitest";
import { loadChoice, storeChoice, swapPinned, togglePinned } from "./quick-tools-choice.ts";

const KEY = "trelmo-quick-tools-v2";
const DEFAULTS = ["measure", "mirror", "ground", "pattern"];
let store: Map<string, string>;

beforeEach(() => {
  store = new Map();
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => store.get(key) ?? null,
    setItem: (key: string, value: string) => store.set(key, value),
  });
  return () => vi.unstubAllGlobals();
});

test("the first start fills the shelf with the tools of every release, once", () => {
  const first = loadChoice();
  expect(first.favorites).toEqual(DEFAULTS);
  expect(first.pinned.join(" ")).toBe(
    "measure mirror ground pattern revolve loft params drawing comments quote print poly fasteners collisions motion share",
  );
  expect(loadChoice()).toEqual(first);

  storeChoice(togglePinned(first, "quote"));
  expect(loadChoice().pinned).not.toContain("quote");
});

test.each([
  ["no favourites yet", { pinned: ["fit", "box"] }, ["fit", "box"], ["fit", "box"]],
  [
    "a plain list of an older release",
    ["fit", "box"],
    ["fit", "box", ...DEFAULTS],
    ["fit", "box", "measure", "mirror"],
  ],
  ["only unknown tools", { pinned: ["constructor", 7] }, DEFAULTS, DEFAULTS],
  ["an empty shelf", { pinned: [], favorites: [] }, [], []],
  ["favourites that are not pinned", { pinned: ["fit", "fit"], favorites: ["box", "fit"] }, ["fit"], ["fit"]],
  ["another shape", { pinned: "fit" }, DEFAULTS, DEFAULTS],
])("a stored choice is understood: %s", (_, stored, pinned, favorites) => {
  for (const flag of ["trelmo-quick-tools-239", "trelmo-quick-tools-238"]) store.set(flag, "1");
  store.set(KEY, JSON.stringify(stored));
  expect(loadChoice()).toEqual({ pinned, favorites });
});

test("without a store there are the defaults alone; a tool off the shelf is no favourite, and two change places", () => {
  vi.stubGlobal("localStorage", undefined);
  const choice = loadChoice();
  expect(choice).toEqual({ pinned: DEFAULTS, favorites: DEFAULTS });
  expect(togglePinned(choice, "mirror").favorites).toEqual(["measure", "ground", "pattern"]);
  expect(swapPinned(choice, "pattern", "mirror").pinned).toEqual(["measure", "pattern", "ground", "mirror"]);
});
