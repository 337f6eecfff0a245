import { extentOf } from "../../core/geometry/surface.ts";
import { placingOn } from "../../core/model/bed-fit.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { SliceSettings } from "./slice-settings.ts";

/** Triangles that are lower than this lie flat. */
const FLAT = 1e-6;

/**
 * Stands the model in the middle of the bed: Y stays up, X runs to the right and Z from the model's front to its back. A model
 * that fits only by a quarter turn gets it.
 */
export function onBed(triangles: ArrayLike<number>, { bed }: SliceSettings) {
  if (!triangles.length) throw new Refusal("Ve scéně nejsou žádné díly ke slicování.");
  const printable = new Float64Array(triangles.length);
  let end = 0;
  for (let first = 0; first < triangles.length; first += 9) {
    const [a, b, c] = [triangles[first + 1]!, triangles[first + 4]!, triangles[first + 7]!];
    // The cuts are horizontal, too, and never meet a flat triangle. One with a missing number isn't higher either.
    if (Math.max(a, b, c) - Math.min(a, b, c) > FLAT)
      for (let i = first; i < first + 9; i++) printable[end++] = triangles[i]!;
  }
  const placed = printable.subarray(0, end);
  const { min, size, center } = extentOf(placed);
  if (!size.every(Number.isFinite)) throw new Refusal("Model neobsahuje žádné tisknutelné plochy.");
  const isTurned = placingOn(bed.x, bed.z, size[0], size[2]) === "turned";
  for (let i = 0; i < placed.length; i += 3) {
    const right = placed[i]! - center[0];
    const back = center[2] - placed[i + 2]!;
    placed[i] = (isTurned ? -back : right) + bed.x / 2;
    placed[i + 1] = placed[i + 1]! - min[1];
    placed[i + 2] = (isTurned ? right : back) + bed.z / 2;
  }
  return { placed, isTurned, size };
}
