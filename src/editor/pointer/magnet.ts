/** Where a dragged part comes to rest: in steps from where it stood, and flush with its neighbours. */

import { AXES, type Axis, mapped, withAxis } from "../../core/model/axes.ts";
import { czechNumber, toStep } from "../../core/model/numbers.ts";
import type { Vec3 } from "../../core/model/types.ts";
import { AXIS_NAMES, type WorldBox } from "../state/transform-rules.ts";

/** Millimetres from which a neighbour attracts. */
const REACH = 2;
/** A part is aligned on the bed; its height stays as it is. */
const ALIGNED_AXES: readonly Axis[] = [0, 2];

interface Rest {
  readonly offset: Vec3;
  /** The axes on which an edge or the middle is in line with a neighbour's. */
  readonly aligned: readonly Axis[];
}

export function restingPlace(offset: Vec3, step: number, own: WorldBox, others: readonly WorldBox[]): Rest {
  let rest = mapped(offset, (value) => toStep(value, step));
  const aligned: Axis[] = [];
  for (const axis of ALIGNED_AXES) {
    const shift = attraction(marks(own, axis, rest[axis]), others, axis);
    if (shift === undefined) continue;
    rest = withAxis(rest, axis, rest[axis] + shift);
    aligned.push(axis);
  }
  return { offset: rest, aligned };
}

/** What of a part lines up: its two edges and its middle. */
function marks({ min, max }: WorldBox, axis: Axis, shift = 0): number[] {
  const [low, high] = [min[axis] + shift, max[axis] + shift];
  return [low, high, (low + high) / 2];
}

function attraction(own: readonly number[], others: readonly WorldBox[], axis: Axis): number | undefined {
  let best: number | undefined;
  for (const other of others) {
    for (const target of marks(other, axis)) {
      for (const mark of own) {
        const shift = target - mark;
        if (Math.abs(shift) < Math.abs(best ?? REACH)) best = shift;
      }
    }
  }
  return best;
}

/** What stands beside the pointer, such as "X +12,5 · Z −3 mm · ⟂ zarovnáno Z". */
export function dragReadout({ offset, aligned }: Rest): string {
  const moved = AXES.filter((axis) => Math.abs(offset[axis]) > 1e-6).map((axis) => {
    const sign = offset[axis] < 0 ? "−" : "+";
    return `${AXIS_NAMES[axis]} ${sign}${czechNumber(Math.abs(offset[axis]), 1)}`;
  });
  const distance = moved.join(" · ") || "0";
  if (!aligned.length) return `${distance} mm`;
  return `${distance} mm · ⟂ zarovnáno ${aligned.map((axis) => AXIS_NAMES[axis]).join(" ")}`;
}
