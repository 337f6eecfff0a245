/** The numbers of a step as a person reads and types them. A sketch counts from the middle of its face's outline. */
import { rounded } from "../../core/model/numbers.ts";
import type { FeatureNode, RecipeNode } from "../../core/model/types.ts";
import { measuresDown, middleOffset } from "../recipe-frames.ts";
import { valueAt } from "./history-steps.ts";

export function readNumber(step: RecipeNode, path: string): number | undefined {
  const value = valueAt(step, path);
  return typeof value === "number" ? rounded(value - startOf(step, path), 6) : undefined;
}

/** What the recipe holds for a typed number. */
export const storedNumber = (step: RecipeNode, path: string, typed: number): number => typed + startOf(step, path);

/** Whether a person reads the opposite of this number: whatever face a sketch lies on, more is farther up or to the right. */
export const isSeenReversed = (step: RecipeNode, path: string): boolean =>
  isOffset(step, path) && measuresDown(step.face);

const isOffset = (step: RecipeNode, path: string): step is FeatureNode =>
  step.kind === "feature" && (path === "u" || path === "v");

const startOf = (step: RecipeNode, path: string): number =>
  isOffset(step, path) ? middleOffset(step.face)[path as "u" | "v"] : 0;
