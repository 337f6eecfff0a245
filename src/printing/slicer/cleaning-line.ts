import type { SliceSettings } from "./slice-settings.ts";
import type { Point } from "./ways.ts";

const FIRST = 10;
const LAST = 90;
/** Distances from the edges of the bed, the usual one first. */
const INSETS = [FIRST, 3];
/** So far it keeps away from the model, or from the brim around it. */
const GAP = 2;
const BRIM = 3;

/** A line that fills the nozzle before the print. It lies along an edge of the bed, where the model isn't, or nowhere. */
export function cleaningLine(
  width: number,
  depth: number,
  { bed, brim }: SliceSettings,
): readonly [Point, Point] | undefined {
  const beside = (room: number, length: number) => (room - length) / 2 - GAP - (brim ? BRIM : 0);
  if (bed.isRound) {
    const half = (LAST - FIRST) / 2;
    const fromMiddle = Math.sqrt(Math.max(0, (bed.x / 2 - INSETS[1]!) ** 2 - half ** 2));
    const y = bed.z / 2 - fromMiddle;
    if (y > beside(bed.z, depth)) return undefined;
    return [
      [bed.x / 2 - half, y],
      [bed.x / 2 + half, y],
    ];
  }
  const isLong = (side: number) => side >= FIRST + LAST;
  const y = INSETS.find((inset) => inset <= beside(bed.z, depth));
  if (y && isLong(bed.x))
    return [
      [FIRST, y],
      [LAST, y],
    ];
  const x = INSETS.find((inset) => inset <= beside(bed.x, width));
  if (x && isLong(bed.z))
    return [
      [x, FIRST],
      [x, LAST],
    ];
  return undefined;
}
