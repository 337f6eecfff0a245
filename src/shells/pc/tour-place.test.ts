import { expect, test } from "vitest";
import { placeBeside } from "./tour-place.ts";

const WINDOW = { width: 1920, height: 1080 };
const box = (left: number, top: number, width: number, height: number) => ({
  left,
  top,
  width,
  right: left + width,
  bottom: top + height,
});

test.each([
  ["right of a button at the left", box(64, 90, 220, 30), { left: 298, top: 90 }],
  ["left of the pane at the right edge", box(1596, 46, 324, 1008), { left: 1242, top: 46 }],
  ["in the middle of a wide view", box(292, 46, 1304, 1008), { left: 774, top: 480 }],
  ["in the middle of a view between two panes", box(800, 46, 1100, 1008), { left: 446, top: 46 }],
  ["in the middle of the window without a target", undefined, { left: 790, top: 460 }],
  ["never out of the window", box(10, 1060, 100, 20), { left: 124, top: 890 }],
])("the tour's card stands %s", (_, target, place) => {
  expect(placeBeside(target, WINDOW)).toEqual(place);
});
