import { mapped } from "../core/model/axes.ts";
import { rounded } from "../core/model/numbers.ts";
import { Refusal } from "../core/model/refusal.ts";
import { type BoxOptions, boxRecipes, overhang } from "./box-recipes.ts";
import type { RecipePart } from "./design-template.ts";

const ROW_GAP = 10;
/** Left free between what stands out of the boxes. */
const SMALLEST_GAP = 4;

interface SizeSet {
  readonly parts: readonly RecipePart[];
  readonly built: number;
  /** Sizes that are too small for a box like this, as "#3". */
  readonly skipped: readonly string[];
}

/** One box several times, each size smaller by a share of the one before. Walls and clearances stay, rows lie behind one another. */
export function sizeSet(box: BoxOptions, count: number, shrinking: number): SizeSet {
  const parts: RecipePart[] = [];
  const skipped: string[] = [];
  const gap = Math.max(ROW_GAP, overhang(box) + SMALLEST_GAP);
  let row = 0;
  for (let i = 0; i < count; i++) {
    const [width, depth, height] = mapped([box.width, box.depth, box.height], (size) =>
      rounded(size * (1 - shrinking) ** i, 1),
    );
    try {
      const size = boxRecipes({ ...box, width, depth, height });
      parts.push(...size.map((part) => ({ ...part, name: `${part.name} (${i + 1})`, z: row })));
      row += depth + gap;
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      skipped.push(`#${i + 1}`);
    }
  }
  return { parts, built: count - skipped.length, skipped };
}
