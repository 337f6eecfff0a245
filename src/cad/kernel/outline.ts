/** Closed outlines of lines, arcs and curves as plain numbers, with rounded corners. */
import { distance } from "../../core/model/photo-outline.ts";
import { profileCommands } from "../../core/model/preset-schema.ts";
import type { PresetParams, SketchProfile, Vec2, Vec3 } from "../../core/model/types.ts";

export type Side =
  | { readonly kind: "line"; readonly from: Vec2; readonly to: Vec2 }
  | { readonly kind: "arc"; readonly from: Vec2; readonly through: Vec2; readonly to: Vec2 }
  | { readonly kind: "curve"; readonly from: Vec2; readonly controls: readonly [Vec2, Vec2]; readonly to: Vec2 };

type Arc = Extract<Side, { kind: "arc" }>;

interface Circle {
  readonly centre: Vec2;
  readonly radius: number;
  /** The arc runs counter-clockwise. */
  readonly left: boolean;
}

const plus = (a: Vec2, b: Vec2, factor = 1): Vec2 => [a[0] + b[0] * factor, a[1] + b[1] * factor];
const minus = (a: Vec2, b: Vec2): Vec2 => [a[0] - b[0], a[1] - b[1]];
const dot = (a: Vec2, b: Vec2): number => a[0] * b[0] + a[1] * b[1];
const cross = (a: Vec2, b: Vec2): number => a[0] * b[1] - a[1] * b[0];
const unit = (a: Vec2): Vec2 => plus([0, 0], a, 1 / Math.hypot(...a));
/** Turned by a right angle to the left. */
const turned = ([x, y]: Vec2): Vec2 => [0 - y, x];

/** The shortest side that the kernel takes for one. */
const SHORTEST = 1e-7;
const CLOSED = 1e-6;

export const polygon = (points: readonly Vec2[]): Side[] =>
  points.map((from, index) => ({ kind: "line", from, to: points[(index + 1) % points.length]! }));

/** The outline of a sketch with its rounded corners, closed by a straight side where it is open. */
export function profileSides({ start, startR = 0, segs }: SketchProfile): Side[] {
  const isClosed = distance(segs.at(-1)!.p, start) <= CLOSED;
  const corners: { side: Side; radius: number }[] = [];
  let from = start;
  segs.forEach(({ t, p, m, r = 0 }, index) => {
    const to = isClosed && index === segs.length - 1 ? start : p;
    if (t === "A" && m) corners.push({ side: { kind: "arc", from, through: m, to }, radius: r });
    else if (distance(from, to) > SHORTEST) corners.push({ side: { kind: "line", from, to }, radius: r });
    from = to;
  });
  if (!isClosed) corners.push({ side: { kind: "line", from, to: start }, radius: 0 });
  // The last side ends in the start, whose radius is stored apart.
  const last = corners.at(-1);
  if (last) last.radius = startR;
  return rounded(corners);
}

function rounded(corners: readonly { side: Side; radius: number }[]): Side[] {
  const sides = corners.map(({ side }) => side);
  const roundings = new Map<number, Side>();
  corners.forEach(({ radius }, index) => {
    const next = (index + 1) % sides.length;
    if (radius <= 0 || next === index) return;
    const corner = roundCorner(sides[index]!, sides[next]!, radius);
    if (!corner) return;
    [sides[index], sides[next]] = [corner.before, corner.after];
    roundings.set(index, corner.rounding);
  });
  return sides
    .flatMap((side, index) => [side, ...(roundings.has(index) ? [roundings.get(index)!] : [])])
    .filter(({ from, to }) => distance(from, to) > SHORTEST);
}

/** Undefined when the sides run on smoothly. The centre of the rounding lies one radius beside either side. */
function roundCorner(before: Side, after: Side, radius: number) {
  const bend = cross(direction(before, "to"), direction(after, "from"));
  if (Math.abs(bend) < 1e-10) return undefined;
  const corner = before.to;
  const aside = bend > 0 ? radius : -radius;
  const fits = meetingPoints(trackBeside(before, aside), trackBeside(after, aside))
    .map((centre) => ({ centre, from: nearestPoint(before, centre), to: nearestPoint(after, centre) }))
    .filter(({ from, to }) => isOnSide(position(before, from)) && isOnSide(position(after, to)))
    .sort((a, b) => distance(a.centre, corner) - distance(b.centre, corner));
  const [best] = fits;
  if (!best) throw new Error("A corner's radius does not fit.");
  const { centre, from, to } = best;
  const through = plus(centre, unit(minus(corner, centre)), radius);
  return {
    before: piece(before, before.from, from),
    rounding: { kind: "arc", from, through, to } as const,
    after: piece(after, to, after.to),
  };
}

/** A rounding may take up the whole side, as at the ends of a slot. */
const isOnSide = (position: number) => position > -1e-9 && position < 1 + 1e-9;

/** The circle of an arc, or undefined when its three points lie on a line. */
export function circleOf({ from, through, to }: Arc): Circle | undefined {
  const a = minus(through, from);
  const b = minus(to, from);
  const twist = 2 * cross(a, b);
  if (Math.abs(twist) < 1e-12) return undefined;
  const toCentre: Vec2 = [(b[1] * dot(a, a) - a[1] * dot(b, b)) / twist, (a[0] * dot(b, b) - b[0] * dot(a, a)) / twist];
  return { centre: plus(from, toCentre), radius: Math.hypot(...toCentre), left: twist > 0 };
}

const circle = (side: Side) => (side.kind === "arc" ? circleOf(side) : undefined);

function direction(side: Side, end: "from" | "to"): Vec2 {
  const round = circle(side);
  if (!round) return unit(minus(side.to, side.from));
  const along = turned(unit(minus(side[end], round.centre)));
  return round.left ? along : minus([0, 0], along);
}

/** A line by one of its points and its direction, or a circle. */
type Track = { readonly point: Vec2; readonly along: Vec2 } | { readonly centre: Vec2; readonly radius: number };

/** The side moved to its left, or to its right for a negative distance. */
function trackBeside(side: Side, by: number): Track {
  const round = circle(side);
  if (round) return { centre: round.centre, radius: round.left ? round.radius - by : round.radius + by };
  const along = direction(side, "from");
  return { point: plus(side.from, turned(along), by), along };
}

function meetingPoints(a: Track, b: Track): Vec2[] {
  if ("centre" in a) {
    if ("point" in b) return meetingPoints(b, a);
    const apart = distance(a.centre, b.centre);
    if (apart < 1e-12 || a.radius <= 0 || b.radius <= 0) return [];
    const along = unit(minus(b.centre, a.centre));
    const reach = (apart ** 2 + a.radius ** 2 - b.radius ** 2) / (2 * apart);
    return bothSides(plus(a.centre, along, reach), turned(along), a.radius ** 2 - reach ** 2);
  }
  if ("point" in b) {
    const twist = cross(a.along, b.along);
    return Math.abs(twist) < 1e-12 ? [] : [plus(a.point, a.along, cross(minus(b.point, a.point), b.along) / twist)];
  }
  if (b.radius <= 0) return [];
  const foot = plus(a.point, a.along, dot(minus(b.centre, a.point), a.along));
  return bothSides(foot, a.along, b.radius ** 2 - distance(foot, b.centre) ** 2);
}

function bothSides(middle: Vec2, along: Vec2, squared: number): Vec2[] {
  if (squared < -1e-12) return [];
  const half = Math.sqrt(Math.max(0, squared));
  return [plus(middle, along, half), plus(middle, along, -half)];
}

function nearestPoint(side: Side, point: Vec2): Vec2 {
  const round = circle(side);
  if (round) return plus(round.centre, unit(minus(point, round.centre)), round.radius);
  const along = direction(side, "from");
  return plus(side.from, along, dot(minus(point, side.from), along));
}

/** Where a point of the side's own line or circle lies: 0 at its beginning, 1 at its end. */
function position(side: Side, point: Vec2): number {
  const round = circle(side);
  if (!round) {
    const whole = minus(side.to, side.from);
    return dot(minus(point, side.from), whole) / dot(whole, whole);
  }
  const whole = sweep(round, side.from, side.to);
  const part = sweep(round, side.from, point);
  // What lies nearer to the beginning than to the end was passed before the beginning.
  return (part > whole / 2 + Math.PI ? part - 2 * Math.PI : part) / whole;
}

/** The angle from one point of a circle to another, in the arc's own turning direction. */
export function sweep({ centre, left }: Circle, from: Vec2, to: Vec2): number {
  const angle = angleAt(centre, to) - angleAt(centre, from);
  return modulo(left ? angle : -angle, 2 * Math.PI);
}

const angleAt = (centre: Vec2, point: Vec2): number => Math.atan2(point[1] - centre[1], point[0] - centre[0]);
const modulo = (value: number, by: number): number => ((value % by) + by) % by;

/** A stretch of a side. */
function piece(side: Side, from: Vec2, to: Vec2): Side {
  const round = circle(side);
  if (!round) return { kind: "line", from, to };
  const half = sweep(round, from, to) / 2;
  const angle = angleAt(round.centre, from) + (round.left ? half : -half);
  const through = plus(round.centre, [Math.cos(angle), Math.sin(angle)], round.radius);
  return { kind: "arc", from, through, to };
}

const FLATTEST_CORNER = 2e-3;

/**
 * A loop without repeated points and nearly straight corners. Fonts repeat points, and the kernel refuses sides without
 * length; after a cut it merges faces that meet at less than 0.001 rad, which breaks the solid.
 */
export function cleanLoop(loop: readonly Vec2[]): Vec2[] {
  const points = loop.filter((point, index) => distance(point, loop[(index + 1) % loop.length]!) > 1e-5);
  for (let i = 0; i < points.length && points.length > 3; ) {
    const before = minus(points[i]!, points.at(i - 1)!);
    const after = minus(points[(i + 1) % points.length]!, points[i]!);
    if (Math.abs(Math.atan2(cross(before, after), dot(before, after))) < FLATTEST_CORNER) points.splice(i, 1);
    else i++;
  }
  return points;
}

/** The outline of a heart, a star or a polygon, as it is seen from above. */
export function presetSides(shape: string, [width, , depth]: Vec3, params: PresetParams): Side[] {
  const at = (x: number, y: number): Vec2 => [x * width, 0 - y * depth];
  const commands = profileCommands(shape, params);
  const ends = commands.map((command) => at(command.at(-2) as number, command.at(-1) as number));
  const sides = commands.slice(1).map((command, index): Side => {
    const [from, to] = [ends[index]!, ends[index + 1]!];
    if (command[0] !== "C") return { kind: "line", from, to };
    const [, x1, y1, x2, y2] = command;
    return { kind: "curve", from, controls: [at(x1, y1), at(x2, y2)], to };
  });
  const [start, end] = [ends[0]!, ends.at(-1)!];
  const isClosed = start[0] === end[0] && start[1] === end[1];
  return isClosed ? sides : [...sides, { kind: "line", from: end, to: start }];
}
