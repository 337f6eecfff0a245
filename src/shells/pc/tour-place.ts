import { clamped } from "../../core/model/numbers.ts";

interface Size {
  readonly width: number;
  readonly height: number;
}
type Box = Pick<DOMRect, "left" | "right" | "top" | "bottom" | "width">;

/** Where the tour's card stands, in pixels of the window: beside what it explains, or on it without room at its sides. */
export function placeBeside(target: Box | undefined, { width, height }: Size): { left: number; top: number } {
  const at = (left: number, top: number) => ({
    left: clamped(left, 10, width - 350),
    top: clamped(top, 10, height - 190),
  });
  if (!target) return at(width / 2 - 170, height / 2 - 80);
  const isNarrow = target.width < 0.6 * width;
  if (isNarrow && target.right + 14 <= width - 350) return at(target.right + 14, target.top);
  if (isNarrow && target.left >= 364) return at(target.left - 354, target.top);
  return at((target.left + target.right) / 2 - 170, (target.top + target.bottom) / 2 - 70);
}
