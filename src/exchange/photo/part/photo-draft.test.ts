/*
 * Checks the pure functions that open, turn and measure a draft, and those that reshape its
 * outline. Outlines are in fractions of the photo, so sizes in millimetres appear only where a
 * calibration and the photo's pixels come in.
 */
import { expect, test } from "vitest";
import { validPhoto } from "../../../core/model/project-document.ts";
import type { PhotoDraft, Vec2 } from "../../../core/model/types.ts";
import { freshDraft, openedDraft, openedStep, photographed, settled, turned } from "./photo-draft.ts";
import { reshaped, withHandleAt } from "./tracing-rules.ts";

const PHOTO = { width: 800, height: 600 };
/**
 * Quarters and halves are exact in binary, so even four turns give back equal numbers.
 */
const triangle: Vec2[] = [
  [0.25, 0.25],
  [0.75, 0.25],
  [0.25, 0.5],
];
const traced = {
  ...freshDraft(0.3),
  outline: triangle,
  shape: "custom" as const,
  width: 80,
  depth: 30,
  holes: [{ x: 10, z: -4, diameter: 3 }],
};

test("drafts of earlier versions open with an outline, and no further than at the dimensions", () => {
  const stored: PhotoDraft = { intent: "mate", notes: "", width: 0, depth: 0, height: 0, clearance: 1, step: 4 };
  const opened = openedDraft({ ...stored, region: { x: 0.1, y: 0.2, w: 0.5, h: 0.25 } }, 0.3);
  expect(opened).toMatchObject({ intent: "copy", clearance: 1, holes: [], wall: 2 });
  expect(opened.outline).toEqual([
    [0.1, 0.2],
    [0.6, 0.2],
    [0.6, 0.45],
    [0.1, 0.45],
  ]);
  // The stored step 4 is cut to 3.
  expect(openedStep(opened)).toBe(3);
  expect(openedDraft(null, 0.3)).toEqual(freshDraft(0.3));
  expect(validPhoto(photographed("", 0.3, "pozn."))).toBe(true);
});

test("everything turns with the photo, and four turns lead back", () => {
  const once = turned(traced);
  // A turn takes (x, z) to (−z, x), so the hole at (10, −4) moves to (4, 10), while width and
  // depth change places.
  expect(once).toMatchObject({ width: 30, depth: 80, holes: [{ x: 4, z: 10, diameter: 3 }] });
  expect(once.outline?.[1]).toEqual([0.75, 0.75]);
  expect(turned(turned(turned(once)))).toEqual(traced);
});

test("after a measurement the dimensions follow the outline, until it gives none that a part can have", () => {
  const points: Vec2[] = [
    [0, 0],
    [0.5, 0],
  ];
  const measured = { ...traced, calibration: { points, known: 100, applied: true } };
  // Half of 800 pixels is 400 for 100 mm, or 0.25 mm each; the outline's 400 × 150 pixels give 100
  // × 37.5.
  expect(settled(measured, PHOTO)).toMatchObject({ width: 100, depth: 37.5, region: { x: 0.25, y: 0.25 } });
  // This measurement would make the part 0.5 mm wide, below the minimum of 1, so the former 80
  // stays.
  expect(settled({ ...measured, calibration: { points, known: 0.5, applied: true } }, PHOTO)).toMatchObject({
    width: 80,
  });
  // Two points enclose nothing: the region is emptied and the size left alone.
  expect(settled({ ...measured, outline: triangle.slice(1) }, PHOTO)).toMatchObject({ width: 80, region: null });
});

test("a corner dragged past the opposite one turns the shape over and leaves it on the photo", () => {
  const rectangle = reshaped(triangle, "rectangle");
  expect(withHandleAt(rectangle, 0, [0.95, 1])).toEqual([
    [0.75, 0.5],
    [0.95, 0.5],
    [0.95, 1],
    [0.75, 1],
  ]);
  // Dropped right on the opposite corner, the handle stops 0.02 short of it on both axes, so the
  // rectangle never collapses.
  expect(withHandleAt(rectangle, 2, [0.25, 0.25])[2]).toEqual([0.27, 0.27]);
  expect(withHandleAt({ shape: "custom", outline: triangle }, 2, [0, 1])).toEqual([...triangle.slice(0, 2), [0, 1]]);
});
