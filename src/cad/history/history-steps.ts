/**
 * The recipe of an exact part read as numbered steps: from the base shape, the innermost node, to the last operation, which
 * lies around all others. Moves are no steps, and the tool of a join belongs to the join.
 */
import { dot, turned } from "../../core/geometry/vectors.ts";
import { mapped } from "../../core/model/axes.ts";
import { readBindings } from "../../core/model/bindings.ts";
import { isRecord } from "../../core/model/checks.ts";
import { presetError } from "../../core/model/preset-schema.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { holeError } from "../../core/model/through-holes.ts";
import type { Bindings, RecipeNode, Vec3 } from "../../core/model/types.ts";

export interface HistoryStep {
  readonly node: RecipeNode;
  /** The keys that lead from the root to the node. */
  readonly path: readonly InputKey[];
}

type InputKey = "source" | "left";

export function historySteps(root: RecipeNode): HistoryStep[] {
  const steps: HistoryStep[] = [];
  const path: InputKey[] = [];
  for (let node: RecipeNode | undefined = root; node; ) {
    if (node.kind !== "transform") steps.unshift({ node, path: [...path] });
    const input = inputOf(node);
    if (input) path.push(input.key);
    node = input?.node;
  }
  return steps;
}

/** Whether a step cuts through the whole part: its depth then only says that it is deep enough. */
export function cutsThrough(root: RecipeNode, { node, path }: HistoryStep, size: Vec3): boolean {
  if (node.kind !== "feature" || node.mode !== "cut") return false;
  const direction = turnedWith(root, path, node.face.normal);
  return node.height >= dot(mapped(direction, Math.abs), size) - 1e-6;
}

/** A direction of a step as the finished part has it, which later moves have turned. */
function turnedWith(root: RecipeNode, path: HistoryStep["path"], direction: Vec3): Vec3 {
  const input = path.length ? inputOf(root) : undefined;
  if (!input) return direction;
  const inner = turnedWith(input.node, path.slice(1), direction);
  return root.kind === "transform" ? turned(inner, root.rot) : inner;
}

/** What a step works on; undefined for a base shape. */
export function inputOf(node: RecipeNode): { key: InputKey; node: RecipeNode } | undefined {
  if (node.kind === "boolean") return { key: "left", node: node.left };
  return "source" in node ? { key: "source", node: node.source } : undefined;
}

/** The same step on something else. */
export const withInput = (step: RecipeNode, input: RecipeNode): RecipeNode =>
  step.kind === "boolean" ? { ...step, left: input } : ({ ...step, source: input } as RecipeNode);

/** The number at a dotted path such as "size.1" inside a step; undefined when the step has none there. */
export function valueAt(node: RecipeNode, path: string): unknown {
  return path.split(".").reduce<unknown>((value, key) => (has(value, key) ? value[key as never] : undefined), node);
}

/** The recipe with these numbers written into the step at `path`, by their dotted paths. */
export function withValues(
  root: RecipeNode,
  path: HistoryStep["path"],
  values: Readonly<Record<string, number>>,
): RecipeNode {
  return replaced(root, path, (step) =>
    Object.entries(values).reduce((node, [place, value]) => replaced(node, place.split("."), () => value), step),
  );
}

/**
 * Refuses a changed base shape that can't be made, or that has no room for its through holes: they are no steps of their
 * own, so the kernel would leave them out without a word.
 */
export function refuseFaultyBase(before: RecipeNode, changed: RecipeNode): void {
  const [was, is] = [before, changed].map((root) => historySteps(root)[0]?.node);
  if (!is || is === was) return;
  const fault =
    is.kind === "primitive" ? holeError(is) : is.kind === "preset" ? presetError(is.shape, is.size, is.params) : "";
  if (fault) throw new Refusal(fault);
}

/** Paths come with project files: only what the step itself holds can be reached, and nothing is changed in place. */
function replaced<Value>(value: Value, [key, ...rest]: readonly string[], change: (old: never) => unknown): Value {
  if (key === undefined) return change(value as never) as Value;
  const isThere = has(value, key);
  if (!isThere && (rest.length || !isRecord(value))) throw new Refusal("krok nemá hodnotu, která je svázaná s výrazem");
  const next = replaced(isThere ? value[key as never] : undefined, rest, change);
  if (Array.isArray(value)) return value.with(Number(key), next) as Value;
  return { ...value, [key]: next };
}

const has = (value: unknown, key: string): value is object =>
  typeof value === "object" && value !== null && Object.hasOwn(value, key);

/** The recipe without the step at `path`: what it worked on takes its place. */
export function withoutStep(root: RecipeNode, path: HistoryStep["path"]): RecipeNode {
  return replaced(root, path, (step) => inputOf(step)?.node ?? step);
}

/** The recipe up to the step at `path`. The moves among the later steps stay: they hold how the part was turned. */
export function upToStep(node: RecipeNode, [key, ...rest]: HistoryStep["path"]): RecipeNode {
  const input = inputOf(node);
  if (!key || !input) return node;
  const inner = upToStep(input.node, rest);
  return node.kind === "transform" ? { ...node, source: inner } : inner;
}

/** The expressions that stay bound when the step at `index` is deleted, or when the part returns to it. */
export function shiftBindings(bindings: Bindings | undefined, index: number, mode: "delete" | "upto"): Bindings {
  const kept = readBindings(bindings).flatMap(({ step, path, expression }) => {
    const isLater = step > index;
    if (mode === "upto" ? isLater : step === index) return [];
    return [[`${isLater ? step - 1 : step}|${path}`, expression]];
  });
  return Object.fromEntries(kept);
}
