/** The solid that a cut, a join or a sketch on a face works with: where it is, how it can grow and how it is moved. */

import type { TopoDS_Shape } from "replicad-opencascadejs";
import { add, dot, scaled, subtract, turned } from "../../../core/geometry/vectors.ts";
import { AXES, type Axis, perAxis, withAxis } from "../../../core/model/axes.ts";
import { rounded } from "../../../core/model/numbers.ts";
import type { FaceReference, FeatureNode, RecipeNode, Vec3 } from "../../../core/model/types.ts";
import { valueAt, withValues } from "../../history/history-steps.ts";
import { type Frame, faceBasis, middleOffset, within } from "../../recipe-frames.ts";
import type { KernelScope } from "../kernel.ts";
import { boundsOf } from "../measures.ts";
import { buildShape } from "../recipe-build.ts";
import { transformed } from "../solids.ts";
import { axes, ORIGIN } from "../wires.ts";
import { between, type Ends, type Extent } from "./placement-rule.ts";

export type ToolStep = Extract<RecipeNode, { kind: "boolean" }> | FeatureNode;

export const isToolStep = (step: RecipeNode): step is ToolStep => step.kind === "boolean" || step.kind === "feature";

export const isCut = (step: ToolStep): boolean => (step.kind === "feature" ? step.mode : step.op) === "cut";

export function extentOf(scope: KernelScope, shape: TopoDS_Shape, frame: Frame): Extent {
  const isAlongWorld = frame.every((direction) => direction.some((part) => Math.abs(part) > 1 - 1e-9));
  if (isAlongWorld) {
    const { min, max } = boundsOf(scope, shape);
    const [a, b] = [within(frame, min), within(frame, max)];
    return { min: perAxis((axis) => Math.min(a[axis], b[axis])), max: perAxis((axis) => Math.max(a[axis], b[axis])) };
  }
  const { oc, keep } = scope;
  const change = keep(new oc.gp_Trsf());
  change.SetTransformation(keep(new oc.gp_Ax3(axes(scope, ORIGIN, frame[2], frame[0]))));
  return boundsOf(scope, transformed(scope, shape, change));
}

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

/** A direction in which a tool can be made longer. The width of a round one is none: it always grows about its middle line. */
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

/** Whether the person has put the tool elsewhere, or made it longer or shorter. */
export function isReplaced(old: RecipeNode, step: ToolStep): boolean {
  const place = step.kind === "feature" ? ["u", "v"] : AXES.map((axis) => `right.pos.${axis}`);
  return [...place, ...lengthsOf(step).map(({ path }) => path)].some((path) => isTyped(old, step, path));
}

/** The directions in which the person has put the tool elsewhere. */
export function putAlong(old: ToolStep, step: ToolStep, frame: Frame): Axis[] {
  const by = within(frame, subtract(placeOf(step), placeOf(old)));
  return AXES.filter((axis) => Math.abs(by[axis]) > SHOWN);
}

/** What is shown rounded comes back rounded when another number of the step is changed. */
export const SHOWN = 0.01;

/** Whether a number of the step has been changed by more than its rounding. */
export const isTyped = (old: RecipeNode, step: RecipeNode, path: string): boolean =>
  Math.abs(Number(valueAt(old, path)) - Number(valueAt(step, path))) > SHOWN;

/** Where the recipe says that a tool is. */
export const placeOf = (step: ToolStep): Vec3 =>
  step.kind === "feature" ? middleOf(step) : step.right.kind === "transform" ? step.right.pos : ORIGIN;

interface Growth {
  /** How the ends of the tool go when it becomes so much longer along one of the directions of the frame. */
  ends(axis: Axis, by: number): Ends;
  /** Whether the tool goes through a face that lies across this direction. */
  isCrossed(axis: Axis): boolean;
}

/** The step with the lengths that were typed, moved so that only those ends go elsewhere that should. */
export function lengthenedTool(
  old: ToolStep,
  step: ToolStep,
  frame: Frame,
  move: Move,
  { ends, isCrossed }: Growth,
): ToolStep {
  const lengths = lengthsOf(old);
  const share = ({ along }: Length, axis: Axis) => Math.abs(dot(along, frame[axis]));
  let by = ORIGIN;
  for (const each of lengths.filter(({ path }) => isTyped(old, step, path))) {
    const grown = Number(valueAt(step, each.path)) - each.length;
    const [axis] = AXES.filter((one) => share(each, one) > 0.1).sort(
      (a, b) => Number(isCrossed(b)) - Number(isCrossed(a)) || share(each, b) - share(each, a),
    );
    // The sides of an edge that stands on its corner grow about their middle.
    const isAlone = lengths.every((other) => other === each || share(other, axis!) < share(each, axis!) - 0.01);
    if (axis === undefined || !isAlone) continue;
    const [low, high] = ends(axis, grown * share(each, axis));
    by = add(by, scaled(each.along, (low + high) / 2 / dot(each.along, frame[axis])));
  }
  return carried(step, by, { ...move, face: undefined });
}

export interface Move {
  /** What the person has typed, or bound to an expression, is meant as it is. */
  isFree(path: string): boolean;
  isBound(path: string): boolean;
  /** Where the face of a sketch is now. */
  readonly face?: FaceReference | undefined;
}

/** The step with its tool where its ends are to be. */
export function movedTool(step: ToolStep, ends: readonly Ends[], frame: Frame, move: Move): ToolStep {
  const { by, lengths } = stretch(lengthsOf(step), ends, frame, move);
  return carried(withValues(step, [], lengths) as ToolStep, by, move);
}

/** The step with its tool elsewhere, as far as its place is free. */
export function carried(step: ToolStep, by: Vec3, move: Move): ToolStep {
  if (step.kind === "feature") return sketchAt(step, add(middleOf(step), by), move);
  const { right } = step;
  if (right.kind === "transform") {
    const pos = perAxis((axis) => right.pos[axis] + (move.isFree(`right.pos.${axis}`) ? by[axis] : 0));
    return { ...step, right: { ...right, pos } };
  }
  // Expressions find the numbers of a tool where they were bound.
  const isStuck = by.every((part) => !part) || lengthsOf(step).some(({ path }) => move.isBound(path));
  return isStuck ? step : { ...step, right: { kind: "transform", source: right, pos: by, rot: ORIGIN } };
}

/** A typed place keeps its distance from the middle of the face's outline, where the person measures it from. */
function sketchAt(step: FeatureNode, at: Vec3, { isFree, face = step.face }: Move): FeatureNode {
  // Sketches that don't know the middle yet were typed for the centre of mass.
  const isOld = !step.face.middle && !(isFree("u") && isFree("v"));
  const next = isOld ? { center: face.center, normal: face.normal } : face;
  const [was, is] = [middleOffset(step.face), middleOffset(next)];
  const from = subtract(at, face.center);
  const directions = faceBasis(face.normal);
  const place = (axis: "u" | "v") =>
    isFree(axis) ? rounded(dot(from, directions[axis]), 9) : step[axis] - was[axis] + is[axis];
  return { ...step, face: next, u: place("u"), v: place("v") };
}

/** The longest that a recipe may hold, and the shortest. */
const LONGEST = 1000;
const SHORTEST = 1;

/**
 * How the middle of a tool moves, and which of its lengths change, for its ends to come where they are to be. One that can't
 * become so long or short moves no farther than it must.
 */
function stretch(lengths: readonly Length[], ends: readonly Ends[], frame: Frame, { isFree }: Move) {
  let by = ORIGIN;
  const changed: Record<string, number> = {};
  for (const [index, [low, high]] of ends.entries()) {
    const direction = frame[index]!;
    const reach = ({ along, length }: Length) => Math.abs(dot(along, direction)) * length;
    const [longest] = lengths.filter(({ isRigid }) => !isRigid).sort((a, b) => reach(b) - reach(a));
    const slope = longest ? dot(longest.along, direction) : 0;
    const isStiff = !longest || Math.abs(high - low) < 1e-6 || Math.abs(slope) < 0.1;
    let missing = high - low;
    if (!isStiff && isFree(longest.path)) {
      const wanted = longest.length + missing / Math.abs(slope);
      const next = Math.min(LONGEST, Math.max(Math.min(SHORTEST, longest.length), wanted));
      changed[longest.path] = rounded(next, 6);
      missing = (wanted - next) * Math.abs(slope);
    }
    const middle = (low + high) / 2;
    const moved = between(middle - missing / 2, middle + missing / 2);
    // A slanted tool slides along itself.
    by = add(by, isStiff ? scaled(direction, moved) : scaled(longest.along, moved / slope));
  }
  return { by, lengths: changed };
}
