/** What the screen knows of a traced part, and how that changes when its photo does. */
import { clamped } from "../../../core/model/numbers.ts";
import { bounds, calibrationSize, photoRecipe, shapeOutline } from "../../../core/model/photo-outline.ts";
import { sentenceOf } from "../../../core/model/refusal.ts";
import type { PhotoDraft, Vec2 } from "../../../core/model/types.ts";

export type Step = 1 | 2 | 3 | 4;

/** A draft in which nothing is left open. */
export type WorkingDraft = Required<PhotoDraft>;

/** The part of a draft that "↶ Zpět" brings back. */
export type Traced = Pick<
  WorkingDraft,
  "outline" | "shape" | "width" | "depth" | "height" | "calibration" | "holes" | "region"
>;

export interface PixelSize {
  readonly width: number;
  readonly height: number;
}

export const freshDraft = (clearance: number, notes = ""): WorkingDraft => ({
  intent: "copy",
  notes,
  width: 0,
  depth: 0,
  height: 0,
  clearance,
  image: null,
  region: null,
  outline: null,
  shape: "rectangle",
  holes: [],
  wall: 2,
  floor: 2,
  step: 1,
  calibration: null,
  generatedBodyId: null,
});

/** A stored draft as the screen shows it. Earlier versions kept a rectangle where there is an outline now. */
export function openedDraft(stored: PhotoDraft | null | undefined, clearance: number): WorkingDraft {
  const draft = { ...freshDraft(clearance), ...stored };
  const outline =
    draft.outline ?? (draft.region || draft.image ? shapeOutline("rectangle", draft.region || undefined) : null);
  return { ...draft, outline, intent: draft.intent === "holder" ? "holder" : "copy" };
}

/** What is stored of a draft: a field that isn't shown, as those of a holder, must not keep the rest from being saved. */
export function storable(draft: WorkingDraft): WorkingDraft {
  if (draft.intent === "holder") return draft;
  const { clearance, wall, floor } = draft;
  return { ...draft, clearance: clamped(clearance, 0, 5), wall: clamped(wall, 0, 20), floor: clamped(floor, 0, 20) };
}

/** The 3D part is computed anew each time, so a draft opens no further than at its dimensions. */
export const openedStep = ({ step }: WorkingDraft): Step => Math.min(3, step || 1) as Step;

/** A new photo, of which nothing is known yet. */
export const photographed = (image: string, clearance: number, notes: string): WorkingDraft => ({
  ...freshDraft(clearance, notes),
  image,
  outline: shapeOutline("rectangle"),
});

const turnedPoint = ([x, y]: Vec2): Vec2 => [1 - y, x];

/** Everything that was traced, after the photo was turned clockwise by a right angle. */
export function turned<Draft extends Traced>(draft: Draft): Draft {
  const { outline, calibration, holes, width, depth } = draft;
  return {
    ...draft,
    outline: outline?.map(turnedPoint) ?? null,
    region: null,
    calibration: calibration && { ...calibration, points: calibration.points.map(turnedPoint) },
    width: depth,
    depth: width,
    holes: holes.map(({ x, z, diameter }) => ({ x: 0 - z, z: x, diameter })),
  };
}

/** A straightened photo shows the part in other places and at another scale. */
export const straightened = (draft: WorkingDraft, image: string): WorkingDraft => ({
  ...draft,
  image,
  outline: shapeOutline("rectangle"),
  shape: "rectangle",
  region: null,
  calibration: null,
  width: 0,
  depth: 0,
  holes: [],
});

/** The draft with what follows from its outline: the region around it and, after a measurement, its real size. */
export function settled(draft: WorkingDraft, photo: PixelSize | undefined): WorkingDraft {
  const outline = draft.outline ?? [];
  if (outline.length < 3) return { ...draft, region: null };
  const region = bounds(outline);
  const size = photo && measuredSize(draft, photo);
  return { ...draft, ...size, region: region.w > 0 && region.h > 0 ? region : draft.region };
}

function measuredSize({ outline, calibration }: WorkingDraft, photo: PixelSize) {
  if (!outline || !calibration?.applied) return undefined;
  try {
    const size = calibrationSize(outline, calibration.points, calibration.known, photo.width, photo.height);
    return isPartSize(size) ? size : undefined;
  } catch {
    // The outline is being drawn; the last good size stays.
    return undefined;
  }
}

export const isPartSize = (size: { width: number; depth: number }): boolean =>
  Math.min(size.width, size.depth) >= 1 && Math.max(size.width, size.depth) <= 1000;

/** Why no part can be made from a draft yet, or an empty text. */
export function recipeError(draft: WorkingDraft, photo: PixelSize | undefined): string {
  try {
    photoRecipe(draft, photo);
    return "";
  } catch (error) {
    return sentenceOf(error);
  }
}
