import { expect, test } from "vitest";
import { dabsBetween, radiusRange, type Sample } from "./stroke-rules.ts";
import { createStrokeUndo } from "./stroke-undo.ts";

test("dabs lie evenly on the pointer's way, and what one frame leaves the next one catches up", () => {
  const newest: Sample = { at: [60, 80], weight: 0.5 };
  const first = dabsBetween({ at: [0, 0], weight: 1 }, newest, 10, 8);
  expect(first).toHaveLength(8);
  expect(first[0]).toEqual({ at: [6, 8], weight: 0.5 });
  expect(dabsBetween(first.at(-1)!, newest, 10, 8)).toHaveLength(2);
  expect(dabsBetween(newest, newest, 10, 8)).toEqual([]);
});

test.each([
  [5, { min: 0.5, max: 2.5, step: 0.01, value: 0.7 }],
  [100, { min: 0.5, max: 50, step: 0.5, value: 14 }],
  [1000, { min: 0.5, max: 300, step: 0.5, value: 140 }],
])("brush sizes for a part of %i mm", (extent, range) => {
  const found = radiusRange(extent);
  expect({ ...found, value: Number(found.value.toFixed(6)) }).toEqual(range);
});

test("sixteen strokes can be taken back, and older ones still count as edits", () => {
  const history = createStrokeUndo();
  const surface = (stroke: number) => Float32Array.of(stroke);
  for (let stroke = 0; stroke < 16; stroke++) history.add(surface(stroke));
  expect(history.undo(surface(16))).toEqual(surface(15));
  expect(history.redo(surface(15))).toEqual(surface(16));
  for (let stroke = 16; history.canUndo(); stroke--) history.undo(surface(stroke));
  expect(history.hasEdits()).toBe(false);
  for (let stroke = 0; stroke < 17; stroke++) history.add(surface(stroke));
  expect(history.canRedo()).toBe(false);
  for (let stroke = 17; history.canUndo(); stroke--) history.undo(surface(stroke));
  expect(history.hasEdits()).toBe(true);
});
