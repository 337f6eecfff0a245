/**
 * The mirror image of an exact part across X = 0. It is a recipe like any other, step for step the same, so that its history
 * can be changed and its numbers say where things are on the mirrored part.
 */
import { dot } from "../core/geometry/vectors.ts";
import { readBindings } from "../core/model/bindings.ts";
import type {
  Bindings,
  EdgeReference,
  FaceReference,
  RecipeNode,
  SketchProfile,
  Vec2,
  Vec3,
} from "../core/model/types.ts";
import { historySteps } from "./history/history-steps.ts";
import { faceBasis, forgetful } from "./recipe-frames.ts";

export type Rounding = Extract<RecipeNode, { kind: "fillet" | "chamfer" }>;

export const opposite = ([x, y, z]: Vec3): Vec3 => [0 - x, y, z];
const oppositeTurn = ([a, b, c]: Vec3): Vec3 => [a, 0 - b, 0 - c];
const across = ([x, z]: Vec2): Vec2 => [0 - x, z];

export const oppositeEdge = ({ start, end, mid, ...edge }: EdgeReference): EdgeReference => ({
  ...edge,
  start: opposite(start),
  end: opposite(end),
  mid: opposite(mid),
});

/**
 * `edgesOf` finds the edges of a rounding on the mirrored solid, given the mirrored recipe of what is rounded: a round edge
 * begins elsewhere there.
 */
export function mirroredRecipe(
  node: RecipeNode,
  edgesOf: (step: Rounding, source: RecipeNode) => readonly EdgeReference[] = ({ edges }) => edges.map(oppositeEdge),
): RecipeNode {
  const mirrored = (inner: RecipeNode) => mirroredRecipe(inner, edgesOf);
  switch (node.kind) {
    case "transform":
      return { ...node, source: mirrored(node.source), pos: opposite(node.pos), rot: oppositeTurn(node.rot) };
    case "boolean":
      return { ...forgetful(node), left: mirrored(node.left), right: mirrored(node.right) };
    case "fillet":
    case "chamfer": {
      const source = mirrored(node.source);
      return { ...node, source, edges: edgesOf(node, source) };
    }
    case "shell":
    case "draft":
      return { ...node, source: mirrored(node.source), face: oppositeFace(node.face) };
    case "feature": {
      const moved = { source: mirrored(node.source), face: oppositeFace(node.face) };
      const [s, t] = offsetSigns(node.face.normal);
      const [u, v] = [0 + s * node.u, 0 + t * node.v];
      const step = { ...forgetful(node), ...moved, u, v };
      if (step.profile !== "text") return step;
      return { ...step, loops: step.loops.map((loop) => loop.map(([x, y]): Vec2 => [s * x, t * y])) };
    }
    case "primitive":
      return node.holes ? { ...node, holes: node.holes.map((hole) => ({ ...hole, x: 0 - hole.x })) } : node;
    case "photo-profile": {
      const holes = node.holes?.map((hole) => ({ ...hole, x: 0 - hole.x }));
      // The outline runs the same way round as before.
      return { ...node, points: node.points.map(across).reverse(), ...(holes && { holes }) };
    }
    case "sketch":
      return { ...node, profile: changedProfile(node.profile, across) };
    case "revolve":
      // Upside down and then turned over: the profile must stay on its side of the axis, and the sweep begins where it did.
      return turnedOver({ ...node, profile: changedProfile(node.profile, ([x, y]) => [x, 0 - y]) }, [0, 0, 180]);
    case "preset":
      // It is the same in front and behind, unlike at its two sides.
      return node.shape === "wedge" ? turnedOver(node, [0, 180, 0]) : node;
    case "loft":
      return node;
  }
}

const NOWHERE: Vec3 = [0, 0, 0];
const turnedOver = (source: RecipeNode, rot: Vec3): RecipeNode => ({ kind: "transform", source, pos: NOWHERE, rot });

const oppositeFace = ({ center, normal, middle }: FaceReference): FaceReference => ({
  center: opposite(center),
  normal: opposite(normal),
  ...(middle && { middle: opposite(middle) }),
});

/** A mirrored face measures one of its two directions the other way round. */
function offsetSigns(normal: Vec3): Vec2 {
  const [was, is] = [faceBasis(normal), faceBasis(opposite(normal))];
  return [Math.sign(dot(opposite(was.u), is.u)), Math.sign(dot(opposite(was.v), is.v))];
}

function changedProfile({ start, segs, ...profile }: SketchProfile, change: (point: Vec2) => Vec2): SketchProfile {
  return {
    ...profile,
    start: change(start),
    segs: segs.map((side) => ({ ...side, p: change(side.p), ...(side.m && { m: change(side.m) }) })),
  };
}

/** The expressions behind the numbers of the mirrored recipe: those that say how far to the side mean the other side. */
export function mirroredBindings(root: RecipeNode, bindings: Bindings): Bindings {
  const steps = historySteps(root);
  const pairs = readBindings(bindings).map(({ step, path, expression }) => {
    const isSideways = isMeasuredAcross(steps[step]?.node, path);
    return [`${step}|${path}`, isSideways ? negative(expression) : expression];
  });
  return Object.fromEntries(pairs);
}

function isMeasuredAcross(node: RecipeNode | undefined, path: string): boolean {
  if (node?.kind !== "feature") return /(^|\.)(pos\.0|holes\.\d+\.x)$/.test(path);
  const [s, t] = offsetSigns(node.face.normal);
  return (path === "u" && s < 0) || (path === "v" && t < 0);
}

/** Who mirrors a part back finds the expression as it was typed. */
export function negative(expression: string): string {
  const [, positive] = /^-\(([^()]*)\)$/.exec(expression) ?? [];
  return positive ?? `-(${expression.trim().replace(/^=/, "")})`;
}
