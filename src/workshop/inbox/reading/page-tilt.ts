/** How far a photographed page is turned. Its lines of text are found by the white between them. */

/** Grey levels, row by row. */
export interface GreyPicture {
  readonly width: number;
  readonly height: number;
  readonly levels: Uint8Array | Uint8ClampedArray;
}

/** Degrees: nobody holds a page more askew without noticing. */
const WIDEST = 8;
const STEPS = [1, 0.25, 0.05];
/** A pixel so much darker than what lies above it begins a letter, whatever the light. */
const EDGE = 24;

/** The angle in degrees by which the picture has to be turned back, clockwise ones counting up. */
export function tiltOf({ width, height, levels }: GreyPicture): number {
  const xs: number[] = [];
  const ys: number[] = [];
  for (let y = 2; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const i = y * width + x;
      if ((levels[i - 2 * width] ?? 0) - (levels[i] ?? 0) < EDGE) continue;
      xs.push(x - width / 2);
      ys.push(y - height / 2);
    }
  }
  let best = 0;
  let range = WIDEST;
  for (const step of STEPS) {
    const middle = best;
    let highest = -1;
    for (let angle = middle - range; angle <= middle + range + step / 2; angle += step) {
      const sharpness = sharpnessAt(xs, ys, angle, height + width);
      if (sharpness <= highest) continue;
      highest = sharpness;
      best = angle;
    }
    range = step;
  }
  return best;
}

/** Along the lines of the text many letters begin at one height. */
function sharpnessAt(xs: readonly number[], ys: readonly number[], angle: number, size: number): number {
  const slope = Math.tan((angle * Math.PI) / 180);
  const counts = new Uint32Array(size);
  for (let i = 0; i < xs.length; i++) {
    const row = Math.round((ys[i] ?? 0) - (xs[i] ?? 0) * slope + size / 2);
    counts[row] = (counts[row] ?? 0) + 1;
  }
  return counts.reduce((sum, count) => sum + count * count, 0);
}
