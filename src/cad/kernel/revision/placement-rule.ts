/**
 * Where the two ends of a tool go when its part changes, or its own length does. Each direction is reckoned by itself and with
 * numbers only, so the rules can be read and tried without a kernel.
 *
 * Numbers count from the middle of the base shape, which grows to both sides from there, upwards and downwards too. So "stays"
 * means as far from the middle as before: what a person reads in the step doesn't change. A hole in the side of a box is
 * therefore no longer as high above the bed when the box becomes higher.
 */
import { AXES, type Axis } from "../../../core/model/axes.ts";
import type { ToolSide, Vec3 } from "../../../core/model/types.ts";

export interface Extent {
  readonly min: Vec3;
  readonly max: Vec3;
}

/** The lower and the upper end along a direction, or the two sides of a face. */
type End = -1 | 1;
const ENDS: readonly End[] = [-1, 1];

/** A face that a tool goes through. */
export interface Crossing {
  readonly axis: Axis;
  readonly at: number;
  /** How far it has moved there. */
  readonly by: number;
  /** On which side of it the air is. */
  readonly air: End;
  /** Whether the tool was drawn on this face. */
  readonly isOwn?: boolean;
  /** Of another hole beside the tool: how far that went with the part, and not because a person has changed it. */
  readonly carried?: number | undefined;
}

/** What a tool stands on, or is let into, as it was and as it is. */
export interface Ground {
  readonly was: Extent;
  readonly is: Extent;
  /** How far a person has put it elsewhere, apart from making it larger or smaller. */
  readonly went?: Vec3 | undefined;
}

export interface Surroundings {
  readonly tool: Extent;
  readonly isCut: boolean;
  readonly crossings: readonly Crossing[];
  readonly grounds: readonly Ground[];
  /** The side with which something added stands on the bed beside its part. It may be higher than that. */
  readonly foot: Pick<Crossing, "axis" | "air"> | undefined;
  /** The directions in which the tool keeps reaching from end to end of what holds it. */
  readonly spans: readonly Axis[];
}

/** How far the two ends of a tool move along a direction. */
export type Ends = readonly [low: number, high: number];

/** Within this, in mm, a tool still reaches a face. */
export const NEAR = 1e-3;

/**
 * What becomes of an end that lies out of sight, such as that of a drill above the part: it stays as long as it is out of
 * sight, or keeps its distance from its face, or ends as soon as it may: else a post would come out below a thinner plate.
 */
export type Hidden = "stays" | "follows" | "ends soon";

/** The least that an end out of sight reaches beyond its face. */
const BEYOND = 0.25;

/** `reach` is where the tool is with the lengths that it has got in the same change. */
export const placement = (place: Surroundings, hidden: Hidden, reach: Extent): readonly Ends[] =>
  AXES.map((axis) => along({ ...place, tool: reach }, axis, hidden).ends);

/** The ends that grow with a typed length. A tool goes on growing where it did before its part changed. */
export const growing = (place: Surroundings, known: readonly ToolSide[] = []): ToolSide[] =>
  AXES.flatMap((axis) => {
    const remembered = known.filter((side) => axisOf(side) === axis);
    return remembered.length ? remembered : along(place, axis).grows.map((air) => sideOf({ axis, air }));
  });

/**
 * Where the ends of a tool go whose own length is changed: the one that grows does, or both alike. A hole goes on through its
 * part as long as it can, so where neither end can be seen, the one gives way that reaches farther beyond its face.
 */
export function lengthened(place: Surroundings, grows: readonly ToolSide[], axis: Axis, by: number): Ends {
  const [isLow, isHigh] = ENDS.map((air) => grows.includes(sideOf({ axis, air })));
  if (isLow !== isHigh) return isLow ? [-by, 0] : [0, by];
  const [low, high] = along(place, axis).beyond ?? [1, 1];
  const share = low + high > NEAR ? low / (low + high) : 0.5;
  return [-by * share, by * (1 - share)];
}

/** The directions in which a tool reaches from end to end of what holds it. */
export const spanned = (place: Surroundings): Axis[] => AXES.filter((axis) => along(place, axis).isSpanned);

interface Along {
  readonly ends: Ends;
  readonly grows: readonly End[];
  /** How far a tool that goes through reaches beyond the faces at its ends. */
  readonly beyond?: Ends;
  readonly isSpanned?: boolean;
}

function along(place: Surroundings, axis: Axis, hidden: Hidden = "stays"): Along {
  const met = place.crossings.filter((crossing) => crossing.axis === axis).toSorted((a, b) => a.at - b.at);
  return met.length && place.foot?.axis !== axis ? throughFaces(place, met, hidden) : withinGround(place, axis);
}

/**
 * The bottom of a hole and the top of a post can be seen: they keep their distance from the face where the tool begins, and
 * are what grows. Between two faces a tool goes no farther than it must.
 */
function throughFaces({ tool, isCut }: Surroundings, met: readonly Crossing[], hidden: Hidden): Along {
  const endAt = (end: End, face: Crossing) => ({ end, face, isSeen: face.air === (isCut ? -end : end) });
  const [low, high] = [endAt(-1, met[0]!), endAt(1, met.at(-1)!)];
  const seen = [low, high].filter(({ isSeen }) => isSeen);
  const own = met.find(({ isOwn }) => isOwn);
  const grows = own ? ([own.air > 0 === isCut ? -1 : 1] as const) : seen.map(({ end }) => end);
  // A ledge in two walls stays as deep in either; what was added keeps its length, even when the part grows over it.
  if (seen.length === 2 && isCut && !own) return { ends: [low.face.by, high.face.by], grows };
  const start = own ?? (seen.length === 1 ? seen[0]!.face : undefined);
  const by = start?.carried ?? start?.by ?? between(low.face.by, high.face.by);
  /** How far an end that moves so reaches beyond the face where it lies out of sight. */
  const beyond = ({ end, face }: typeof low, move: number) =>
    end * (tool[end > 0 ? "max" : "min"][face.axis] + move - face.at - face.by);
  const moved = (at: typeof low): number => {
    if (at.isSeen || start?.carried !== undefined) return by;
    const next = hidden === "follows" || beyond(at, by) < -NEAR ? at.face.by : by;
    return hidden === "ends soon" ? next - at.end * Math.max(0, beyond(at, next) - BEYOND) : next;
  };
  const through = !seen.length && { beyond: [beyond(low, low.face.by), beyond(high, high.face.by)] as const };
  return { ends: [moved(low), moved(high)], grows, ...through };
}

/**
 * Sideways a tool goes with the narrowest thing that holds it: with the end that it is level with, from end to end where it
 * is level with both, else as far as that was put elsewhere, and no farther than it must. It grows away from the end that it
 * is level with, and from the bed.
 */
function withinGround({ tool, grounds, foot, spans }: Surroundings, axis: Axis): Along {
  /** How far a ground reaches beyond either end of the tool. */
  const beyond = ({ was }: Ground) => [tool.min[axis] - was.min[axis], was.max[axis] - tool.max[axis]] as const;
  const isLevel = (gap: number) => Math.abs(gap) < NEAR;
  const bed = foot?.axis === axis ? ENDS.indexOf(foot.air) : -1;
  const isHeld = (ground: Ground) => {
    const gaps = beyond(ground);
    return gaps.every((gap) => gap > -NEAR) || isLevel(gaps[bed] ?? Infinity);
  };
  const width = ({ was }: Ground) => was.max[axis] - was.min[axis];
  const [ground] = grounds.filter(isHeld).sort((a, b) => width(a) - width(b));
  if (!ground) return { ends: [0, 0], grows: ENDS };
  const { was, is, went } = ground;
  const [low, high] = [is.min[axis] - was.min[axis], is.max[axis] - was.max[axis]];
  const level = beyond(ground).map(isLevel);
  const by = level[0] === level[1] ? between(low, high, went?.[axis]) : level[0] ? low : high;
  const free = ENDS.filter((_, end) => (level[bed] ? end !== bed : !level[end]));
  return {
    ends: spans.includes(axis) ? [low, high] : [by, by],
    grows: free.length ? free : ENDS,
    isSpanned: level.every(Boolean),
  };
}

/** What lies between two numbers and is nearest to a third one. */
export const between = (a: number, b: number, wanted = 0): number =>
  Math.min(Math.max(wanted, Math.min(a, b)), Math.max(a, b));

/** Whether a tool lies within the outline of a flat face that it goes through along a direction. */
export const holds = ({ was }: Ground, tool: Extent, through: Axis): boolean =>
  AXES.every(
    (axis) => axis === through || (was.min[axis] < tool.min[axis] + NEAR && was.max[axis] > tool.max[axis] - NEAR),
  );

/** Whether a tool still comes out of a face that it went through. */
export const isReached = ({ axis, at, by, air }: Crossing, tool: Extent): boolean =>
  air * (tool[air > 0 ? "max" : "min"][axis] - at - by) > -NEAR;

export const axisOf = (side: ToolSide): Axis => AXES["xyz".indexOf(side.charAt(1))]!;
export const sideOf = ({ axis, air }: Pick<Crossing, "axis" | "air">): ToolSide =>
  `${air > 0 ? "+" : "-"}${(["x", "y", "z"] as const)[axis]}`;
