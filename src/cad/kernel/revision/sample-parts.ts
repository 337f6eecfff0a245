/** Parts made step by step for tests, as the exact tools make them, and changed as in their history. */
import { length, subtract } from "../../../core/geometry/vectors.ts";
import type { CadEdge, CadResult, EdgeReference, RecipeNode, Vec3 } from "../../../core/model/types.ts";
import { historySteps, withoutStep, withValues } from "../../history/history-steps.ts";
import { cut, faceTowards, placed, union } from "../../recipe-samples.ts";
import type { Kernel } from "../kernel.ts";
import { analyzeRecipe } from "../recipe-analyze.ts";
import { loadKernel } from "../sample-kernel.ts";

export type Step = (source: RecipeNode, known: CadResult) => RecipeNode;

/** Every step refers to the solid of the one before, and moves that to the origin. */
export const madePart = (oc: Kernel, base: RecipeNode, ...steps: readonly Step[]): CadResult =>
  steps.reduce(
    (known, step) => analyzeRecipe(oc, step(known.root, known), { normalizeResult: true }),
    analyzeRecipe(oc, base, { normalizeResult: true }),
  );

export function changedPart(
  oc: Kernel,
  { root }: CadResult,
  step: number,
  values: Readonly<Record<string, number>>,
  bound: string[] = [],
): CadResult {
  const next = withValues(root, historySteps(root)[step]!.path, values);
  return analyzeRecipe(oc, next, { normalizeResult: true, revises: { before: root, bound } });
}

export function withoutStepOf(oc: Kernel, { root }: CadResult, removed: number): CadResult {
  const next = withoutStep(root, historySteps(root)[removed]!.path);
  return analyzeRecipe(oc, next, { normalizeResult: true, revises: { before: root, removed } });
}

export const isSame = (a: number, b: number) => Math.abs(a - b) < 1e-6;

export const references = (edges: readonly CadEdge[]): EdgeReference[] =>
  edges.map(({ type, start, end, mid, length }) => ({ type, start, end, mid, length }));

export const roundUpright =
  (radius: number): Step =>
  (source, { edges }) => {
    const upright = edges.filter(({ start, end }) => isSame(start[0], end[0]) && isSame(start[2], end[2]));
    return { kind: "fillet", source, radius, edges: references(upright) };
  };

export const hollow =
  (thickness: number): Step =>
  (source, known) => ({ kind: "shell", source, thickness, face: faceTowards(known, [0, 1, 0]) });

export const without =
  (tool: RecipeNode, pos: Vec3, rot?: Vec3): Step =>
  (source) =>
    cut(source, placed(tool, pos, rot));

export const joined =
  (tool: RecipeNode, pos: Vec3, rot?: Vec3): Step =>
  (source) =>
    union(source, placed(tool, pos, rot));

/** A sketch whose middle lies at a place of the part, on the outermost face that looks along a direction. */
export const sketched =
  (
    mode: "add" | "cut",
    towards: Vec3,
    at: Vec3,
    { width, depth = width, height }: { width: number; depth?: number; height: number },
  ): Step =>
  (source, known) => {
    const outermost = known.faces
      .filter(({ normal }) => normal?.every((part, axis) => isSame(part, towards[axis]!)))
      .toSorted((a, b) => along(b.center, towards) - along(a.center, towards))[0];
    if (!outermost?.normal) throw new Error(`No face looks towards ${towards}`);
    const { center, normal, u, v } = outermost;
    const from: Vec3 = [at[0] - center[0], at[1] - center[1], at[2] - center[2]];
    const sizes = { width, depth, height, u: along(from, u!), v: along(from, v!) };
    return { kind: "feature", source, mode, profile: "rectangle", face: { center, normal }, ...sizes };
  };

const along = (place: Vec3, direction: Vec3) =>
  place[0] * direction[0] + place[1] * direction[1] + place[2] * direction[2];

/** How far the faces of one part lie from those of another. */
export const apart = (a: CadResult, b: CadResult): number =>
  Math.max(...a.faces.map(({ center }) => Math.min(...b.faces.map((face) => length(subtract(center, face.center))))));

let started: Promise<Kernel> | undefined;
/** Many random parts need a new kernel now and then: its heap never shrinks. */
export function kernelFor(seed: number): Promise<Kernel> {
  if (seed % 25 === 0) started = undefined;
  started ??= loadKernel();
  return started;
}
