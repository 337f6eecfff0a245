/** How an outline changes under a hand. */
import { bounds, outlineError, shapeOutline } from "../../../core/model/photo-outline.ts";
import type { PhotoRegion, Vec2 } from "../../../core/model/types.ts";
import type { WorkingDraft } from "./photo-draft.ts";

export const MAX_POINTS = 64;

type Outline = Pick<WorkingDraft, "shape" | "outline">;

/** The points that can be grabbed: those of a traced outline, else the four corners around it. */
export function handlesOf({ shape, outline }: Outline): readonly Vec2[] {
  if (!outline?.length) return [];
  return shape === "custom" ? outline : shapeOutline("rectangle", bounds(outline));
}

/** The outline with one of its handles moved; the corner opposite to it stays. */
export function withHandleAt(traced: Outline, handle: number, to: Vec2): readonly Vec2[] {
  const handles = handlesOf(traced);
  if (traced.shape === "custom") return handles.with(handle, to);
  return shapeOutline(traced.shape, regionBetween(handles[(handle + 2) % 4]!, to));
}

const SMALLEST = 0.02;

function regionBetween(a: Vec2, b: Vec2): PhotoRegion {
  const x = Math.min(a[0], b[0]);
  const y = Math.min(a[1], b[1]);
  const length = (axis: 0 | 1, start: number) => Math.min(1 - start, Math.max(SMALLEST, Math.abs(a[axis] - b[axis])));
  return { x, y, w: length(0, x), h: length(1, y) };
}

/** Another shape in the place of this outline; an outline that is traced by hand begins with nothing. */
export function reshaped(outline: WorkingDraft["outline"], shape: WorkingDraft["shape"]): Outline {
  if (shape === "custom") return { shape, outline: [] };
  return { shape, outline: shapeOutline(shape, outline && outline.length > 2 ? bounds(outline) : undefined) };
}

export const faultOf = ({ outline }: Pick<WorkingDraft, "outline">): string => outlineError(outline ?? []);
