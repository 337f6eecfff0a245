/**
 * Where the tool of a step goes when its part changes: it keeps its place among the faces that it goes through. Only numbers
 * along three directions, so the rule can be read and tried without a kernel.
 */
import { AXES, type Axis } from "../../core/model/axes.ts";
import type { ToolSide, Vec3 } from "../../core/model/types.ts";

export interface Extent {
  readonly min: Vec3;
  readonly max: Vec3;
}

/** A face that a tool goes through. */
export interface Crossing {
  readonly axis: Axis;
  readonly at: number;
  /** How far it has moved there. */
  readonly by: number;
  /** On which side of it the air is. */
  readonly air: 1 | -1;
  /** Whether the tool was drawn on this face. */
  readonly isOwn?: boolean;
  /** Whether it belongs to another hole beside the tool, which needn't follow that. */
  readonly isLoose?: boolean;
}

/** What a tool stands on, or is let into, as it was and as it is. */
export interface Ground {
  readonly was: Extent;
  readonly is: Extent;
  /** How far a person has put it elsewhere, apart from making it larger or smaller. */
  readonly went?: Vec3 | undefined;
}

/** How far the two ends of a tool move along a direction. */
export type Ends = readonly [low: number, high: number];

export interface Surroundings {
  readonly tool: Extent;
  readonly isCut: boolean;
  readonly crossings: readonly Crossing[];
  readonly grounds: readonly Ground[];
  /** The lower side of what was added, where it stands level with what it touches. */
  readonly foot: Pick<Crossing, "axis" | "air" | "by"> | undefined;
}

interface Spans {
  /** The directions in which the tool keeps reaching from end to end. */
  readonly spans: readonly Axis[];
}

/** Within this, in mm, a tool still reaches a face. */
export const NEAR = 1e-3;

/**
 * What becomes of an end that lies out of sight, such as that of a drill above the part: it stays as long as it is out of
 * sight, or keeps its distance from its face, or ends as soon as it may: else a post would come out below a thinner plate.
 */
export type Hidden = "stays" | "follows" | "ends soon";

/** The least that an end out of sight reaches beyond its face. */
const BEYOND = 0.25;

/** Whether a tool lies within the outline of a flat face that it goes through along a direction. */
export const holds = ({ was }: Ground, tool: Extent, through: Axis): boolean =>
  AXES.every(
    (axis) => axis === through || (was.min[axis] < tool.min[axis] + NEAR && was.max[axis] > tool.max[axis] - NEAR),
  );

/** Whether a tool still comes out of a face that it went through. */
export const isReached = ({ axis, at, by, air }: Crossing, tool: Extent): boolean =>
  air * (tool[air > 0 ? "max" : "min"][axis] - at - by) > -NEAR;

/** What lies between two numbers and is nearest to a third one. */
const between = (a: number, b: number, wanted = 0): number =>
  Math.min(Math.max(wanted, Math.min(a, b)), Math.max(a, b));

/** `reach` is where the tool is with the lengths that it has got in the same change. */
export const placement = (place: Surroundings & Spans, hidden: Hidden, reach: Extent): readonly Ends[] =>
  AXES.map((axis) => alongCrossings({ ...place, tool: reach }, hidden, axis) ?? alongGround(place, axis));

/** Where the ends of a tool go whose own length is changed: the one that grows does, or both alike. */
export function lengthened(grows: readonly ToolSide[], axis: Axis, by: number): Ends {
  const [isLow, isHigh] = ([-1, 1] as const).map((air) => grows.includes(sideOf({ axis, air })));
  if (isLow === isHigh) return [-by / 2, by / 2];
  return isLow ? [-by, 0] : [0, by];
}

/**
 * The ends that grow with a typed length. A hole stays open and a post seated: only the end does that can be seen. What stands
 * beside its part grows upwards, what is level with one side of it stays so, and everything else grows about its middle.
 */
export const growing = (place: Surroundings, known: readonly ToolSide[] = []): ToolSide[] =>
  AXES.flatMap((axis) => {
    const sides = ([-1, 1] as const).map((air) => sideOf({ axis, air }));
    const remembered = sides.filter((side) => known.includes(side));
    return remembered.length ? remembered : growingAlong(place, axis).map((air) => sideOf({ axis, air }));
  });

function growingAlong(place: Surroundings, axis: Axis): readonly (1 | -1)[] {
  const met = metAlong(place, axis);
  const own = met.find(({ isOwn }) => isOwn);
  if (own) return [own.air > 0 === place.isCut ? -1 : 1];
  if (met.length) {
    const ends = [endOf(place, met, -1), endOf(place, met.toReversed(), 1)];
    return ([-1, 1] as const).filter((_, index) => ends[index]!.isSeen);
  }
  if (place.foot?.axis === axis) return [place.foot.air > 0 ? -1 : 1];
  const held = holder(place, axis);
  return !held || held.isLowLevel === held.isHighLevel ? [-1, 1] : [held.isLowLevel ? 1 : -1];
}

const metAlong = ({ crossings }: Surroundings, axis: Axis): Crossing[] =>
  crossings.filter((crossing) => crossing.axis === axis).toSorted((a, b) => a.at - b.at);

function alongCrossings(place: Surroundings, hidden: Hidden, axis: Axis): Ends | undefined {
  const { tool, isCut } = place;
  const met = metAlong(place, axis);
  if (!met.length) return undefined;
  const [low, high] = [endOf(place, met, -1), endOf(place, met.toReversed(), 1)];
  const own = met.find(({ isOwn }) => isOwn);
  const seen = low.isSeen === high.isSeen ? undefined : low.isSeen ? low : high;
  if (seen?.face.isLoose) return undefined;
  const by = own?.by ?? seen?.face.by ?? between(low.face.by, high.face.by);
  // What was added keeps its length, even when the part grows over it; a ledge in two walls stays as deep in either.
  if (low.isSeen && high.isSeen) return isCut ? [low.face.by, high.face.by] : [by, by];
  const moved = ({ face, isSeen }: End, side: 1 | -1) => {
    /** How far the end then reaches beyond its face. */
    const reach = (move: number) => side * (tool[side > 0 ? "max" : "min"][axis] + move - face.at - face.by);
    const isShort = reach(by) < (isSeen ? NEAR : -NEAR);
    const next = isShort || (hidden === "follows" && !isSeen) ? face.by : by;
    return hidden === "ends soon" && !isSeen ? next - side * Math.max(0, reach(next) - BEYOND) : next;
  };
  return [moved(low, -1), moved(high, 1)];
}

interface End {
  readonly face: Crossing;
  /** The bottom of a hole and the top of a post can be seen: they keep their distance from the face where they begin. */
  readonly isSeen: boolean;
}

/** An end of a tool, from which the faces are `met` in this order. */
function endOf({ isCut }: Surroundings, met: readonly Crossing[], side: 1 | -1): End {
  const [first] = met;
  const air = isCut ? -side : side;
  if (first!.air !== air) return { face: first!, isSeen: false };
  return { face: met.find((crossing) => crossing.air === air && !crossing.isLoose) ?? first!, isSeen: true };
}

export const axisOf = (side: ToolSide): Axis => AXES["xyz".indexOf(side.charAt(1))]!;
export const sideOf = ({ axis, air }: Pick<Crossing, "axis" | "air">): ToolSide =>
  `${air > 0 ? "+" : "-"}${(["x", "y", "z"] as const)[axis]}`;

/**
 * Sideways a tool goes with the narrowest thing that holds it: with the end that it is level with, from end to end where it
 * is level with both, else as far as that was put elsewhere, and no farther than it must. What is higher than its part, and
 * so held by nothing, stays on the bed with it.
 */
function alongGround(place: Surroundings & Spans, axis: Axis): Ends {
  const held = holder(place, axis);
  if (!held) {
    const by = place.foot?.axis === axis ? place.foot.by : 0;
    return [by, by];
  }
  const { was, is, went } = held.ground;
  const [low, high] = [is.min[axis] - was.min[axis], is.max[axis] - was.max[axis]];
  if (place.spans.includes(axis)) return [low, high];
  const by = held.isLowLevel === held.isHighLevel ? between(low, high, went?.[axis]) : held.isLowLevel ? low : high;
  return [by, by];
}

/** The directions in which a tool reaches from end to end of what holds it. */
export const spanned = (place: Surroundings): Axis[] =>
  AXES.filter((axis) => {
    const held = place.crossings.some((crossing) => crossing.axis === axis) ? undefined : holder(place, axis);
    return held?.isLowLevel && held.isHighLevel;
  });

/** The narrowest thing that holds a tool along a direction, and the ends that the tool is level with. */
function holder({ tool, grounds }: Surroundings, axis: Axis) {
  const width = ({ was }: Ground) => was.max[axis] - was.min[axis];
  const [ground] = grounds
    .filter(({ was }) => was.min[axis] < tool.min[axis] + NEAR && was.max[axis] > tool.max[axis] - NEAR)
    .sort((a, b) => width(a) - width(b));
  if (!ground) return undefined;
  const isLowLevel = tool.min[axis] < ground.was.min[axis] + NEAR;
  return { ground, isLowLevel, isHighLevel: tool.max[axis] > ground.was.max[axis] - NEAR };
}
