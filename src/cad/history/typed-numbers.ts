/** The numbers of a step as a person reads and types them. A sketch counts from the middle of its face's outline. */
import { rounded } from "../../core/model/numbers.ts";
import type { RecipeNode } from "../../core/model/types.ts";
import { middleOffset } from "../recipe-frames.ts";
import { valueAt } from "./history-steps.ts";

export function readNumber(step: RecipeNode, path: string): number | undefined {
  const value = valueAt(step, path);
  return typeof value === "number" ? rounded(value - startOf(step, path), 6) : undefined;
}

/** What the recipe holds for a typed number. */
export const storedNumber = (step: RecipeNode, path: string, typed: number): number => typed + startOf(step, path);

const startOf = (step: RecipeNode, path: string): number =>
  step.kind === "feature" && (path === "u" || path === "v") ? middleOffset(step.face)[path] : 0;
