/*
 * Loads a stored draft into a desk whose photo opener is replaced by a fixed 100 × 100 photo, and
 * checks the size that the desk then derives from the outline.
 */
import { expect, test, vi } from "vitest";
import type { Vec2 } from "../../../core/model/types.ts";
import { createPhotoDesk, type PhotoHost } from "./photo-desk.ts";
import { freshDraft } from "./photo-draft.ts";

vi.mock("../photo-image.ts", () => ({ openPhoto: async () => ({ width: 100, height: 100 }) }));

test("a part that an earlier version has measured along the sides of its photo opens with its own width and depth", async () => {
  // 50 × 25 mm, turned on the photo.
  const outline: Vec2[] = [
    [0.2, 0.2],
    [0.6, 0.5],
    [0.45, 0.7],
    [0.05, 0.4],
  ];
  const calibration = { points: outline.slice(0, 2), known: 50, applied: true };
  const host = { getSettings: () => ({ clearance: 0.3 }), toast: vi.fn() } as unknown as PhotoHost;
  const desk = createPhotoDesk(host, { refresh() {}, outdated() {} });
  await desk.load({ ...freshDraft(0.3), image: "photo", outline, calibration, width: 55, depth: 50, height: 5 });
  // The stored 55 × 50 is the box around the tilted outline. Its sides are (40, 30) and (−15, 20)
  // pixels, thus 50 and 25 long, at 1 mm per pixel.
  expect(desk.draft).toMatchObject({ width: 50, depth: 25 });
});
