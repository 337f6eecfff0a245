/** What of a part hangs in the air where nothing carries it. */

/** Sine of 45° from the vertical. */
// biome-ignore lint/suspicious/noApproximativeNumericConstant: rounded, so that a face of exactly 45° counts.
const HANGING = -0.707;
const MIN_AREA = 1e-8;

interface Underside {
  /** Where the nine numbers of its triangle begin. */
  readonly at: number;
  /** The upright part of its normal: -1 faces straight down. */
  readonly slope: number;
  readonly middle: number;
}

interface Surface {
  /** Of the triangles, but for those without an area. */
  readonly count: number;
  readonly undersides: readonly Underside[];
}

/** `c` holds nine numbers for each triangle, with Y up. */
export function surfaceWithUndersides(c: ArrayLike<number>): Surface {
  const undersides: Underside[] = [];
  let count = 0;
  for (let at = 0; at < c.length; at += 9) {
    const [ax, ay, az] = [c[at + 3]! - c[at]!, c[at + 4]! - c[at + 1]!, c[at + 5]! - c[at + 2]!];
    const [bx, by, bz] = [c[at + 6]! - c[at]!, c[at + 7]! - c[at + 1]!, c[at + 8]! - c[at + 2]!];
    const [x, y, z] = [ay * bz - az * by, az * bx - ax * bz, ax * by - ay * bx];
    const length = Math.sqrt(x * x + y * y + z * z);
    if (length / 2 < MIN_AREA) continue;
    count++;
    const slope = y / length;
    if (slope > HANGING) continue;
    undersides.push({ at, slope, middle: (c[at + 1]! + c[at + 4]! + c[at + 7]!) / 3 });
  }
  return { count, undersides };
}
