/** The numbers behind a stroke: how the pointer's way becomes dabs, and how a brush fits a part. */
import { distance } from "../../core/model/photo-outline.ts";
import type { Vec2 } from "../../core/model/types.ts";

/** Where the pointer was, in pixels of the window, and how hard it pressed (0 to 1). */
export interface Sample {
  readonly at: Vec2;
  readonly weight: number;
}

/** Only a pen knows how hard it is pressed; its lightest touch still leaves a trace. */
export function sampleOf({ clientX, clientY, pointerType, pressure }: PointerEvent): Sample {
  return { at: [clientX, clientY], weight: pointerType === "pen" && pressure > 0 ? Math.max(0.15, pressure) : 1 };
}

/** The next dabs on the straight way to the newest sample, `spacing` pixels apart. */
export function dabsBetween(last: Sample, newest: Sample, spacing: number, most: number): Sample[] {
  const way = distance(last.at, newest.at);
  const count = Math.min(most, Math.floor(way / spacing));
  return Array.from({ length: count }, (_, i) => {
    const share = ((i + 1) * spacing) / way;
    const between = (axis: 0 | 1) => last.at[axis] + (newest.at[axis] - last.at[axis]) * share;
    return { at: [between(0), between(1)], weight: newest.weight };
  });
}

interface RadiusRange {
  readonly min: number;
  readonly max: number;
  readonly step: number;
  readonly value: number;
}

/** The brush sizes (mm) that suit a part, by its longest side. */
export function radiusRange(extent: number): RadiusRange {
  const min = Math.min(0.5, extent / 8);
  const max = Math.max(min, Math.min(300, extent / 2));
  return { min, max, step: extent < 10 ? 0.01 : 0.5, value: Math.min(max, Math.max(min, 0.14 * extent)) };
}
