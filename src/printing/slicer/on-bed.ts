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
  const [x, y, z] = [0, 1, 2].map((axis) => range(placed, axis)) as [Range, Range, Range];
  if (!Number.isFinite(x.size + y.size + z.size)) throw new Refusal("Model neobsahuje žádné tisknutelné plochy.");
  const isTurned = placingOn(bed.x, bed.z, x.size, z.size) === "turned";
  for (let i = 0; i < placed.length; i += 3) {
    const right = placed[i]! - x.middle;
    const back = z.middle - placed[i + 2]!;
    placed[i] = (isTurned ? -back : right) + bed.x / 2;
    placed[i + 1] = placed[i + 1]! - y.least;
    placed[i + 2] = (isTurned ? right : back) + bed.z / 2;
  }
  return { placed, isTurned, size: [x.size, y.size, z.size] as const };
}

type Range = ReturnType<typeof range>;

function range(positions: Float64Array, axis: number) {
  let [least, most] = [Infinity, -Infinity];
  for (let i = axis; i < positions.length; i += 3) {
    least = Math.min(least, positions[i]!);
    most = Math.max(most, positions[i]!);
  }
  return { least, size: most - least, middle: (least + most) / 2 };
}
