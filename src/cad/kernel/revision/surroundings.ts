/** What a tool meets on its part: the faces that it goes through, how far those have moved there, and what it lies in. */
import { add, dot, subtract, turned } from "../../../core/geometry/vectors.ts";
import { AXES, type Axis, perAxis, withAxis } from "../../../core/model/axes.ts";
import type { Vec2, Vec3 } from "../../../core/model/types.ts";
import { type Frame, isNear, outOf, within } from "../../recipe-frames.ts";
import type { KernelScope } from "../kernel.ts";
import { metOnWay } from "../measures.ts";
import { compound, faceMiddle, faceNormal, surfaceType } from "../topology.ts";
import { ORIGIN } from "../wires.ts";
import type { FaceNames, Opened, Place } from "./face-names.ts";
import { type Crossing, type Extent, type Ground, holds, NEAR, type Surroundings } from "./placement-rule.ts";
import { extentOf, isCut, type ToolPlace, type ToolStep } from "./step-tool.ts";
import { type Beneath, heirs } from "./succession.ts";

/** The tool of an earlier step, by the corners around it. */
interface EarlierTool {
  readonly was: readonly Vec3[];
  readonly is: readonly Vec3[];
  readonly isCut: boolean;
  /** How far a person has put it elsewhere, apart from making it larger or smaller. */
  readonly went: Vec3 | undefined;
}

/** What a step has added, such as an ear, takes along whatever lies in it, even where no edge is seen. */
export class EarlierTools {
  readonly #names: FaceNames;
  #tools = new Map<number, EarlierTool>();

  constructor(names: FaceNames) {
    this.#names = names;
  }

  add(step: number, was: ToolPlace, is: ToolPlace, made: Pick<EarlierTool, "isCut" | "went">): void {
    this.#tools.set(step, { ...made, was: cornersOf(was), is: cornersOf(is) });
  }

  /** To be called when the whole part is moved. */
  move({ pos, rot }: { readonly pos: Vec3; readonly rot: Vec3 }): void {
    const moved = (corners: readonly Vec3[]) => corners.map((corner) => add(turned(corner, rot), pos));
    for (const [step, { was, is, went, isCut }] of this.#tools) {
      this.#tools.set(step, { isCut, was: moved(was), is: moved(is), went: went && turned(went, rot) });
    }
  }

  /** The one that has left a face of this name. */
  behind(name: string): EarlierTool | undefined {
    return this.#tools.get(Number(this.#names.makerOf(name)));
  }

  /** How far the hole that has left a face of this name went with the part, and not because a person has changed it. */
  carried(name: string, frame: Frame): Vec3 {
    const hole = this.behind(name);
    if (!hole || hole.went) return ORIGIN;
    const { was, is } = groundOf(hole, frame);
    return perAxis((axis) => (is.min[axis] + is.max[axis] - was.min[axis] - was.max[axis]) / 2);
  }

  /** What a tool reaches into. */
  around({ frame, reach }: ToolPlace): Ground[] {
    const isReached = ({ was }: Ground) =>
      AXES.every((axis) => was.min[axis] < reach.max[axis] - NEAR && was.max[axis] > reach.min[axis] + NEAR);
    return [...this.#tools.values()]
      .filter((tool) => !tool.isCut)
      .map((tool) => groundOf(tool, frame))
      .filter(isReached);
  }
}

const groundOf = ({ was, is, went }: EarlierTool, frame: Frame) => ({
  was: extentAround(was, frame),
  is: extentAround(is, frame),
  went: went && within(frame, went),
});

function cornersOf({ reach: { min, max }, frame }: ToolPlace): Vec3[] {
  const ends = [min, max];
  return ends.flatMap(([x]) => ends.flatMap(([, y]) => ends.map(([, , z]) => outOf(frame, [x, y, z]))));
}

function extentAround(corners: readonly Vec3[], frame: Frame): Extent {
  const places = corners.map((corner) => within(frame, corner));
  const farthest = (pick: (...values: number[]) => number) => perAxis((axis) => pick(...places.map((at) => at[axis])));
  return { min: farthest(Math.min), max: farthest(Math.max) };
}

interface Around {
  readonly gates: readonly Gate[];
  readonly earlier: EarlierTools;
  /** Whether a face of this name is the wall of a hole. */
  isHole(name: string): boolean;
}

export function surroundings(
  scope: KernelScope,
  step: ToolStep,
  tool: ToolPlace,
  { gates, earlier, isHole }: Around,
): Omit<Surroundings, "spans"> {
  const own = gates.find(({ opened }) => isDrawnOn(scope, step, opened));
  /** The wall of another hole that this tool only comes across: it holds nothing, unlike the floor of a pocket. */
  const isLoose = ({ opened, ground, crossings }: Gate) =>
    isHole(opened.name) &&
    !(surfaceType(scope, opened.face) === "PLANE" && holds(ground, tool.reach, crossings[0]!.axis));
  /** How far a person has put elsewhere what has left the face. */
  const wentOf = ({ opened }: Gate) => {
    const went = earlier.behind(opened.name)?.went;
    return went && within(tool.frame, went);
  };
  const holding = gates.filter((gate) => !isLoose(gate));
  const grounds = [...holding.map((gate) => ({ ...gate.ground, went: wentOf(gate) })), ...earlier.around(tool)];
  return {
    tool: tool.reach,
    isCut: isCut(step),
    crossings: gates.flatMap((gate) => {
      const carried = isLoose(gate) ? earlier.carried(gate.opened.name, tool.frame) : undefined;
      return gate.crossings.map((crossing) => ({
        ...crossing,
        isOwn: gate === own,
        carried: carried?.[crossing.axis],
      }));
    }),
    grounds,
    foot: step.kind === "boolean" && !isCut(step) ? footOf(tool, gates, grounds) : undefined,
  };
}

/**
 * Where the bed lies of something that stands on it as its part does, at least with a corner. What stands within the outline
 * of a face begins there, however deep it reaches.
 */
function footOf({ frame, reach }: ToolPlace, gates: readonly Gate[], grounds: readonly Ground[]): Surroundings["foot"] {
  const axis = AXES.find((each) => Math.abs(frame[each][1]) > 0.999);
  if (axis === undefined) return undefined;
  const [end, air] = frame[axis][1] > 0 ? (["min", -1] as const) : (["max", 1] as const);
  const isLevel = grounds.some(({ was }) => Math.abs(was[end][axis] - reach[end][axis]) < NEAR);
  const isOver = gates.some(
    ({ ground, crossings }) => crossings.some((crossing) => crossing.axis === axis) && holds(ground, reach, axis),
  );
  return isLevel && !isOver ? { axis, air } : undefined;
}

const isDrawnOn = (scope: KernelScope, step: ToolStep, { face, at }: Opened): boolean =>
  step.kind === "feature" && isNear(at, step.face.center) && dot(faceNormal(scope, face), step.face.normal) > 0.99999;

/** A face that a tool goes through, as it was and as it is. */
export interface Gate {
  readonly opened: Opened;
  readonly ground: Ground;
  readonly crossings: readonly Crossing[];
}

/** What has vanished with the change, and has left nothing in its place, tells nothing. */
export function gatesOf(
  scope: KernelScope,
  opened: readonly Opened[],
  { before, now, beneath }: Record<"before" | "now", readonly Place[]> & { readonly beneath: Beneath },
  tool: ToolPlace,
): Gate[] {
  const extent = (places: readonly Place[]) => extentOf(scope, together(scope, places), tool.frame);
  return opened.flatMap((face) => {
    const [were, are] = heirs(before.find((place) => place.face === face.face)!, before, now, beneath);
    if (!are.length) return [];
    const isFlat = surfaceType(scope, face.face) === "PLANE";
    // A wall across a floor parts it in two; what stands on either stands on the whole of it.
    const whole = (pieces: readonly Place[], places: readonly Place[]) =>
      isFlat ? places.filter(({ name }) => name === pieces[0]!.name) : pieces;
    const ground = { was: extent(whole(were, before)), is: extent(whole(are, now)) };
    const crossings = (isFlat ? flatCrossing : curvedCrossings)(scope, { face, are, ground }, tool);
    return { opened: face, ground, crossings };
  });
}

const together = (scope: KernelScope, places: readonly Place[]) =>
  compound(
    scope,
    places.map(({ face }) => face),
  );

interface Met {
  readonly face: Opened;
  readonly are: readonly Place[];
  readonly ground: Ground;
}

function flatCrossing(scope: KernelScope, { face, are, ground }: Met, { frame, drill }: ToolPlace): Crossing[] {
  const [next] = are;
  const along = within(frame, faceNormal(scope, face.face));
  const axis = drilledAxis(along, drill, frame) ?? mainAxis(along);
  const normal = faceNormal(scope, next!.face);
  const isLevel = Math.abs(along[axis]) > 0.99999;
  const by =
    (isLevel ? undefined : moveOf(ground, axis)) ??
    dot(subtract(next!.at, face.middle), normal) / dot(normal, frame[axis]);
  return [{ axis, at: within(frame, face.middle)[axis], by, air: along[axis] > 0 ? 1 : -1 }];
}

/** However steep a face is, a hole comes out of it and not beside it. */
function drilledAxis(normal: Vec3, drill: Vec3 | undefined, frame: Frame): Axis | undefined {
  const drilled = drill && within(frame, drill);
  return AXES.find((axis) => drilled && Math.abs(drilled[axis]) > 0.999 && Math.abs(normal[axis]) > 0.1);
}

/** The direction that a face looks along most. */
const mainAxis = (normal: Vec3): Axis =>
  AXES.reduce((best, axis) => (Math.abs(normal[axis]) > Math.abs(normal[best]) ? axis : best));

/** How far something has moved along a direction; undefined when it has become longer or shorter. */
function moveOf({ was, is }: Ground, axis: Axis): number | undefined {
  const [low, high] = [is.min[axis] - was.min[axis], is.max[axis] - was.max[axis]];
  return Math.abs(high - low) < 1e-6 ? low : undefined;
}

/** Where to look which way a curved face turns. */
const SAMPLES = [0.1, 0.3, 0.5, 0.7, 0.9].flatMap((u) => [0.1, 0.5, 0.9].map((v): Vec2 => [u, v]));

/** A curved face is met at the ends of its extent. */
function curvedCrossings(scope: KernelScope, { face, are, ground }: Met, { frame, reach }: ToolPlace): Crossing[] {
  const { was, is } = ground;
  const samples = SAMPLES.map((where) => faceMiddle(scope, face.face, where));
  const taken = within(frame, face.middle);
  const middle = perAxis((axis) => (reach.min[axis] + reach.max[axis]) / 2);
  /** How far the face has moved on the middle line of the tool: beside its own middle a wider rod moves farther out. */
  const bulge = (axis: Axis, end: 1 | -1): number | undefined => {
    const [before, after] = [[face] as const, are].map((places, index) => {
      const { min, max } = index ? is : was;
      const along = [(min[axis] + max[axis]) / 2, end > 0 ? max[axis] + 1 : min[axis] - 1];
      const [from, to] = along.map((value) => outOf(frame, withAxis(middle, axis, value)));
      return metOnWay(scope, from!, to!, together(scope, places));
    });
    return before && after && dot(subtract(after, before), frame[axis]);
  };
  const crossing = (axis: Axis, end: 1 | -1): Crossing[] => {
    const side = end > 0 ? "max" : "min";
    const height = (at: Vec3) => end * dot(at, frame[axis]);
    const farthest = samples.reduce((best, each) => (height(each.at) > height(best.at) ? each : best));
    const air = dot(farthest.normal, frame[axis]);
    if (Math.abs(air) < 0.5) return [];
    // The tool reaches as far as the face does, or has taken something of its last quarter.
    const isMet =
      end * (reach[side][axis] - was[side][axis]) > -NEAR ||
      end * (was[side][axis] - taken[axis]) < (was.max[axis] - was.min[axis]) / 4;
    if (!isMet) return [];
    const by = bulge(axis, end) ?? is[side][axis] - was[side][axis];
    return [{ axis, at: was[side][axis], by, air: air > 0 ? 1 : -1 }];
  };
  return AXES.flatMap((axis) => [...crossing(axis, -1), ...crossing(axis, 1)]);
}
