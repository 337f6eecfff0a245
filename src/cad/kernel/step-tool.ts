/** The solid that a cut, a join or a sketch on a face works with: where it is, how it can grow and how it is moved. */
import { add, dot, scaled, subtract, turned } from "../../core/geometry/vectors.ts";
import { AXES, type Axis, perAxis, withAxis } from "../../core/model/axes.ts";
import { rounded } from "../../core/model/numbers.ts";
import type { FaceReference, FeatureNode, RecipeNode, Vec3 } from "../../core/model/types.ts";
import { valueAt, withValues } from "../history/history-steps.ts";
import { faceBasis } from "../recipe-frames.ts";
import { extentOf, type Frame, within } from "./frames.ts";
import type { KernelScope } from "./kernel.ts";
import type { Ends, Extent } from "./placement-rule.ts";
import { buildShape } from "./recipe-build.ts";
import { ORIGIN } from "./wires.ts";

export type ToolStep = Extract<RecipeNode, { kind: "boolean" }> | FeatureNode;

export const isToolStep = (step: RecipeNode): step is ToolStep => step.kind === "boolean" || step.kind === "feature";

export const isCut = (step: ToolStep): boolean => (step.kind === "feature" ? step.mode : step.op) === "cut";

export interface ToolPlace {
  /** The directions along which the faces around it lie: those of the sketch, or those in which the base shape was turned. */
  readonly frame: Frame;
  readonly reach: Extent;
  /** The middle line of a round tool. */
  readonly drill: Vec3 | undefined;
}

export function toolPlace(scope: KernelScope, step: ToolStep): ToolPlace {
  if (step.kind === "boolean") {
    const frame = frameOf(step.left);
    return { frame, reach: extentOf(scope, buildShape(scope, step.right), frame), drill: plainTool(step.right).drill };
  }
  const { face, width, height, profile } = step;
  const { u, v } = faceBasis(face.normal);
  const frame: Frame = [u, v, face.normal];
  const at = within(frame, middleOf(step));
  const depth = profile === "circle" ? width : step.depth;
  const [below, above] = isCut(step) ? [height, 0] : [0, height];
  const reach = { min: add(at, [-width / 2, -depth / 2, -below]), max: add(at, [width / 2, depth / 2, above]) };
  return { frame, reach, drill: profile === "circle" ? face.normal : undefined };
}

/** How the base shape of a part was turned. */
function frameOf(part: RecipeNode): Frame {
  const turns: Vec3[] = [];
  for (let node = part; ; ) {
    if (node.kind === "transform") turns.unshift(node.rot);
    if (node.kind === "boolean") node = node.left;
    else if ("source" in node) node = node.source;
    else break;
  }
  const [x, y, z] = AXES.map((axis) => turns.reduce(turned, withAxis(ORIGIN, axis, 1)));
  return [x!, y!, z!];
}

/** Where a sketch has its middle on its face. */
function middleOf({ face, u, v }: FeatureNode): Vec3 {
  const basis = faceBasis(face.normal);
  return add(face.center, add(scaled(basis.u, u), scaled(basis.v, v)));
}

/** A direction in which a tool can be made longer. */
interface Length {
  readonly along: Vec3;
  readonly length: number;
  /** Where the recipe holds it. */
  readonly path: string;
  /** Whether it would look different: then only a person changes it. */
  readonly isRigid?: boolean;
}

export function lengthsOf(step: ToolStep): readonly Length[] {
  if (step.kind === "boolean") return plainTool(step.right).lengths;
  const deep = { along: step.face.normal, length: step.height, path: "height" };
  if (step.profile !== "rectangle") return [deep];
  const { u, v } = faceBasis(step.face.normal);
  return [deep, { along: u, length: step.width, path: "width" }, { along: v, length: step.depth, path: "depth" }];
}

/** What is known of a tool that is a plain shape, however it was moved. */
function plainTool(tool: RecipeNode): { lengths: readonly Length[]; drill?: Vec3 } {
  const turns: Vec3[] = [];
  let path = "right";
  let plain = tool;
  for (; plain.kind === "transform"; plain = plain.source) {
    turns.unshift(plain.rot);
    path += ".source";
  }
  if (plain.kind !== "primitive" || plain.type === "sphere") return { lengths: [] };
  const { size, type, profile } = plain;
  const lengths = AXES.map((axis) => ({
    along: turns.reduce(turned, withAxis(ORIGIN, axis, 1)),
    length: size[axis],
    path: `${path}.size.${axis}`,
  }));
  if (type === "box" || profile === "rectangle") return { lengths };
  const upright = lengths[1]!;
  return { lengths: [{ ...upright, isRigid: type === "cone" }], drill: upright.along };
}

/** The directions in which the person has made the tool longer or shorter. */
export function lengthenedAlong(old: RecipeNode, step: ToolStep, frame: Frame): Axis[] {
  const typed = lengthsOf(step).filter(({ path }) => isTyped(old, step, path));
  return AXES.filter((axis) => typed.some(({ along }) => Math.abs(dot(along, frame[axis])) > 0.1));
}

/** Whether the person has put the tool elsewhere. */
export const isPutElsewhere = (old: RecipeNode, step: ToolStep): boolean =>
  (step.kind === "feature" ? ["u", "v"] : AXES.map((axis) => `right.pos.${axis}`)).some((path) =>
    isTyped(old, step, path),
  );

/** Whether the person has put the tool elsewhere, or made it longer or shorter. */
export const isReplaced = (old: RecipeNode, step: ToolStep): boolean =>
  isPutElsewhere(old, step) || lengthsOf(step).some(({ path }) => isTyped(old, step, path));

/** What is shown rounded comes back rounded when another number of the step is changed. */
export const SHOWN = 0.01;

/** Whether a number of the step has been changed by more than its rounding. */
export const isTyped = (old: RecipeNode, step: RecipeNode, path: string): boolean =>
  Math.abs(Number(valueAt(old, path)) - Number(valueAt(step, path))) > SHOWN;

/** Where the recipe says that a tool is. */
export const placeOf = (step: ToolStep): Vec3 =>
  step.kind === "feature" ? middleOf(step) : step.right.kind === "transform" ? step.right.pos : ORIGIN;

interface Growth {
  readonly frame: Frame;
  isFree(path: string): boolean;
  /** How the ends of the tool go when it becomes so much longer along one of the directions of the frame. */
  ends(axis: Axis, by: number): Ends;
  /** Whether the tool goes through a face that lies across this direction. */
  isCrossed(axis: Axis): boolean;
}

/** The step with the lengths that were typed, moved so that only those ends go elsewhere that should. */
export function lengthenedTool(old: ToolStep, step: ToolStep, { frame, isFree, ends, isCrossed }: Growth): ToolStep {
  const lengths = lengthsOf(old);
  const share = ({ along }: Length, axis: Axis) => Math.abs(dot(along, frame[axis]));
  let by = ORIGIN;
  for (const each of lengths) {
    const grown = Number(valueAt(step, each.path)) - each.length;
    // A sketch grows away from its face as it is.
    if (Math.abs(grown) < SHOWN || each.path === "height") continue;
    const [axis] = AXES.filter((one) => share(each, one) > 0.1).sort(
      (a, b) => Number(isCrossed(b)) - Number(isCrossed(a)) || share(each, b) - share(each, a),
    );
    // The sides of an edge that stands on its corner grow about their middle.
    const isAlone = lengths.every((other) => other === each || share(other, axis!) < share(each, axis!) - 0.01);
    if (axis === undefined || !isAlone) continue;
    const [low, high] = ends(axis, grown * share(each, axis));
    by = add(by, scaled(each.along, (low + high) / 2 / dot(each.along, frame[axis])));
  }
  return shifted(step, by, isFree);
}

/** The step with its tool elsewhere, as far as its place is free. */
export function shifted(step: ToolStep, by: Vec3, isFree: (path: string) => boolean): ToolStep {
  if (by.every((move) => !move)) return step;
  if (step.kind === "feature") {
    const { u, v } = faceBasis(step.face.normal);
    const along = (axis: "u" | "v", direction: Vec3) => step[axis] + (isFree(axis) ? dot(by, direction) : 0);
    return { ...step, u: along("u", u), v: along("v", v) };
  }
  const { right } = step;
  if (right.kind !== "transform") return { ...step, right: { kind: "transform", source: right, pos: by, rot: ORIGIN } };
  const pos = perAxis((axis) => right.pos[axis] + (isFree(`right.pos.${axis}`) ? by[axis] : 0));
  return { ...step, right: { ...right, pos } };
}

export interface Move {
  readonly ends: readonly Ends[];
  readonly frame: Frame;
  /** What the person has typed, or bound to an expression, is meant as it is. */
  isFree(path: string): boolean;
  /** Where the face of a sketch is now. */
  readonly face?: FaceReference | undefined;
}

/** The step with its tool where its ends are to be. */
export function movedTool(step: ToolStep, { ends, frame, isFree, face }: Move): ToolStep {
  const known = lengthsOf(step);
  const { by, lengths } = stretch(known, ends, frame);
  const free = Object.entries(lengths).filter(([path]) => isFree(path));
  const longer = withValues(step, [], Object.fromEntries(free)) as ToolStep;
  if (longer.kind === "feature") {
    if (!face) return longer;
    const { u, v } = faceBasis(face.normal);
    const from = subtract(add(middleOf(longer), by), face.center);
    return { ...longer, face, u: rounded(dot(from, u), 9), v: rounded(dot(from, v), 9) };
  }
  const { right } = longer;
  if (right.kind !== "transform") {
    // Expressions find the numbers of a tool where they were bound.
    const isStuck = by.every((move) => !move) || known.some(({ path }) => !isFree(path));
    return isStuck ? longer : { ...longer, right: { kind: "transform", source: right, pos: by, rot: ORIGIN } };
  }
  const pos = perAxis((axis) => right.pos[axis] + (isFree(`right.pos.${axis}`) ? by[axis] : 0));
  return { ...longer, right: { ...right, pos } };
}

/** The longest that a recipe may hold, and the shortest. */
const LONGEST = 1000;
const SHORTEST = 1;

/** How the middle of a tool moves, and which of its lengths change, for its ends to come where they are to be. */
function stretch(lengths: readonly Length[], ends: readonly Ends[], frame: Frame) {
  let by = ORIGIN;
  const changed: Record<string, number> = {};
  for (const [index, [low, high]] of ends.entries()) {
    const direction = frame[index]!;
    const middle = (low + high) / 2;
    const grown = high - low;
    const reach = ({ along, length }: Length) => Math.abs(dot(along, direction)) * length;
    const [longest] = lengths.filter(({ isRigid }) => !isRigid).sort((a, b) => reach(b) - reach(a));
    const slope = longest ? dot(longest.along, direction) : 0;
    if (!longest || Math.abs(grown) < 1e-6 || Math.abs(slope) < 0.1) {
      by = add(by, scaled(direction, middle));
      continue;
    }
    // A slanted tool slides along itself.
    by = add(by, scaled(longest.along, middle / slope));
    const next = longest.length + grown / Math.abs(slope);
    changed[longest.path] = rounded(Math.min(LONGEST, Math.max(Math.min(SHORTEST, longest.length), next)), 6);
  }
  return { by, lengths: changed };
}
