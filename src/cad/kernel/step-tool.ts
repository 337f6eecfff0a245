/** The solid that a cut, a join or a sketch on a face works with: where it is, how it can grow and how it is moved. */
import { add, dot, scaled, subtract, turned } from "../../core/geometry/vectors.ts";
import { AXES, perAxis, withAxis } from "../../core/model/axes.ts";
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

/** A direction in which a tool can grow without looking different. */
interface Length {
  readonly along: Vec3;
  readonly length: number;
  /** Where the recipe holds it. */
  readonly path: string;
}

function lengthsOf(step: ToolStep): readonly Length[] {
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
  return { lengths: type === "cone" ? [] : [upright], drill: upright.along };
}

/** The numbers that say where a tool is and how far it reaches. */
const placePaths = (step: ToolStep): string[] => [
  ...lengthsOf(step).map(({ path }) => path),
  ...(step.kind === "feature" ? ["u", "v"] : AXES.map((axis) => `right.pos.${axis}`)),
];

/** Whether the person has put the tool elsewhere, or made it longer or shorter. */
export const isReplaced = (old: RecipeNode, step: ToolStep): boolean =>
  placePaths(step).some((path) => Math.abs(Number(valueAt(old, path)) - Number(valueAt(step, path))) > SHOWN);

/** What is shown rounded comes back rounded when another number of the step is changed. */
const SHOWN = 0.01;

interface Move {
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
    const [longest] = lengths.toSorted((a, b) => reach(b) - reach(a));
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
