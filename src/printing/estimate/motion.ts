/**
 * How long a printer's motion planner takes for a line: it speeds up, slows down again, and passes every corner at a limited
 * speed. Lengths in mm, speeds in mm/s, accelerations in mm/s², results in seconds.
 */

/** One straight segment, entered and left at the given speeds. */
export function segTime(d: number, v: number, acc: number, decel: number, vin: number, vout: number): number {
  const start = Math.min(vin, v);
  const end = Math.min(vout, v);
  const speedingUp = (v ** 2 - start ** 2) / (2 * acc);
  const slowingDown = (v ** 2 - end ** 2) / (2 * decel);
  const cruising = d - speedingUp - slowingDown;
  if (cruising >= 0) return (v - start) / acc + (v - end) / decel + cruising / v;
  const highest = (2 * acc * decel * d + decel * start ** 2 + acc * end ** 2) / (acc + decel);
  const peak = Math.sqrt(Math.max(highest, start ** 2, end ** 2));
  return (peak - start) / acc + (peak - end) / decel;
}

/** No limit at all, for a path that goes straight on. */
const STRAIGHT_ON = 1e12;
const ALMOST_ONE = 0.999999;

/** The highest squared speed between two unit directions; a right angle is passed at exactly the corner speed `scv`. */
export function junctionV2(ax: number, ay: number, bx: number, by: number, acc: number, scv: number): number {
  const cosine = Math.min(ALMOST_ONE, Math.max(-ALMOST_ONE, -(ax * bx + ay * by)));
  const sinHalf = Math.sqrt(0.5 * (1 - cosine));
  if (sinHalf >= ALMOST_ONE) return STRAIGHT_ON;
  const deviation = (scv ** 2 * (Math.SQRT2 - 1)) / acc;
  return (acc * deviation * sinHalf) / (1 - sinHalf);
}

/** Kept between calls: there are hundreds of thousands of them for a large part. */
let lengths = new Float64Array(1024);
let speeds = new Float64Array(1024);
let limits = new Float64Array(1025);

/**
 * A whole path from rest to rest. `pts` holds x and y of each point in turn; `v` is one speed, or one for the segment to each
 * point but the first. `times` gets the seconds of every segment that has a length.
 */
export function polylineTime(
  pts: ArrayLike<number>,
  v: number | ArrayLike<number>,
  acc: number,
  decel: number,
  scv: number,
  times?: number[],
): number {
  if (pts.length / 2 > lengths.length) {
    lengths = new Float64Array(pts.length);
    speeds = new Float64Array(pts.length);
    limits = new Float64Array(pts.length + 1);
  }
  let segments = 0;
  let [dx, dy] = [0, 0];
  for (let i = 2; i < pts.length; i += 2) {
    const x = pts[i]! - pts[i - 2]!;
    const y = pts[i + 1]! - pts[i - 1]!;
    const length = Math.sqrt(x * x + y * y);
    // Equal points have no direction, and take no time.
    if (!length) continue;
    const speed = typeof v === "number" ? v : v[i / 2 - 1]!;
    const slower = segments ? Math.min(speed, speeds[segments - 1]!) : 0;
    limits[segments] = slower && Math.min(slower ** 2, junctionV2(dx, dy, x / length, y / length, acc, scv));
    speeds[segments] = speed;
    lengths[segments++] = length;
    [dx, dy] = [x / length, y / length];
  }
  limits[segments] = 0;
  for (let i = segments - 1; i > 0; i--) limits[i] = Math.min(limits[i]!, limits[i + 1]! + 2 * decel * lengths[i]!);
  let total = 0;
  for (let i = 0; i < segments; i++) {
    limits[i + 1] = Math.min(limits[i + 1]!, limits[i]! + 2 * acc * lengths[i]!);
    const time = segTime(lengths[i]!, speeds[i]!, acc, decel, Math.sqrt(limits[i]!), Math.sqrt(limits[i + 1]!));
    times?.push(time);
    total += time;
  }
  return total;
}

/** One straight move between two stops. */
export const straightTime = (d: number, v: number, acc: number, decel: number): number =>
  polylineTime([0, 0, d, 0], v, acc, decel, 9);
