import { expect, test } from "vitest";
import {
  type Drawer,
  drawerPlan,
  mergedTray,
  placedTrays,
  replacedTrays,
  singleTrays,
  splitTray,
  type Tray,
  trayParts,
} from "./drawer-layout.ts";

const DRAWER: Drawer = { width: 240, depth: 180, cols: 2, rows: 2, gap: 1, wall: 2 };
const tray = (x: number, z: number, w = 1, d = 1): Tray => ({ x, z, w, d, height: 30, across: 1, down: 1 });

test("trays fill the drawer with gaps between them, and the plan shows where", () => {
  const trays = placedTrays(singleTrays(2, 2), DRAWER);
  expect(trays.map(({ x, z, w, d }) => [x, z, w, d])).toEqual([
    [1, 1, 118.5, 88.5],
    [120.5, 1, 118.5, 88.5],
    [1, 90.5, 118.5, 88.5],
    [120.5, 90.5, 118.5, 88.5],
  ]);
  expect(trayParts(singleTrays(2, 2), DRAWER).map(({ name, x, z }) => [name, x, z])).toEqual([
    ["Miska 01", -59.75, -44.75],
    ["Miska 02", 59.75, -44.75],
    ["Miska 03", -59.75, 44.75],
    ["Miska 04", 59.75, 44.75],
  ]);
  expect(drawerPlan(trays.slice(0, 1), DRAWER)).toBe(
    '<svg xmlns="http://www.w3.org/2000/svg" width="240mm" height="180mm" viewBox="0 0 240 180">' +
      '<rect x="1" y="1" width="118.5" height="88.5" fill="#eff3ee" stroke="black"/>' +
      '<text x="60.25" y="45.25" font-size="5" text-anchor="middle">Miska 01</text></svg>',
  );
});

test("two trays become one when they form a rectangle, and fall apart into cells", () => {
  const [first, second, third] = singleTrays(2, 2) as [Tray, Tray, Tray];
  const high = { ...second, height: 50, across: 3 };
  expect(mergedTray(second, third)).toBeUndefined();
  expect(mergedTray(tray(0, 0, 1, 2), tray(1, 0))).toBeUndefined();
  const row = mergedTray(high, first);
  expect(row).toEqual({ x: 0, z: 0, w: 2, d: 1, height: 50, across: 3, down: 1 });

  const trays = replacedTrays(singleTrays(2, 2), [], []);
  const joined = replacedTrays(trays, trays.slice(0, 2), [row!]);
  expect(joined.map(({ x, z, w }) => [x, z, w])).toEqual([
    [0, 0, 2],
    [0, 1, 1],
    [1, 1, 1],
  ]);
  expect(replacedTrays(joined, [joined[0]!], splitTray(joined[0]!))).toMatchObject([
    { x: 0, z: 0, height: 50, across: 1 },
    { x: 1, z: 0, height: 50, across: 1 },
    { x: 0, z: 1, height: 30 },
    { x: 1, z: 1, height: 30 },
  ]);
});

test("a tray with compartments that are too small is refused by its name or its reason", () => {
  const narrow = { ...DRAWER, width: 40, cols: 1, rows: 1, wall: 6 };
  const build = (options: Partial<Tray>) => () => trayParts([{ ...tray(0, 0), ...options }], narrow);
  expect(build({ across: 4 })).not.toThrow();
  expect(build({ across: 5 })).toThrow("Každá přihrádka potřebuje alespoň 1 mm.");
  for (const options of [{ height: 6 }, { height: Number.NaN }, { height: 201 }, { down: 1.5 }, { down: 6 }]) {
    expect(build(options)).toThrow("Miska 01 potřebuje platnou výšku");
  }
});
