/** Brings the exact parts of a project in line with its parameters. */
import { readBindings } from "../../core/model/bindings.ts";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import type { Bindings, Bodies, Body, RecipeNode } from "../../core/model/types.ts";
import { historySteps, refuseFaultyBase, withValues } from "../history/history-steps.ts";
import { withSameMeasures } from "../history/round-sides.ts";
import { refuseOutOfRange, stepFields } from "../history/step-texts.ts";
import { readNumber, storedNumber } from "../history/typed-numbers.ts";
import { evaluate } from "./expressions.ts";

interface Recomputed {
  /** How many parts have changed. */
  readonly count: number;
  /** The name of each part that could not be computed, with the reason. */
  readonly failures: readonly string[];
}

export interface RebuildingEditor {
  bodiesSnapshot(): Bodies;
  /** Undefined when the part is gone, or when the kernel could not take it on. */
  rebuilt(body: Body, root: RecipeNode): Promise<Body | undefined>;
  putRebuilt(parts: Bodies): void;
}

/**
 * All parts change in one step, as parts that fit together must not be undone one by one. Whoever stops the kernel means
 * all of them: `signal` keeps it from the next one.
 */
export async function recompute(editor: RebuildingEditor, signal?: AbortSignal): Promise<Recomputed> {
  const made: Body[] = [];
  const failures: string[] = [];
  const isThere = (id: string) => editor.bodiesSnapshot().some((body) => body.id === id);
  for (const body of editor.bodiesSnapshot()) {
    if (signal?.aborted) break;
    try {
      if (body.type !== "cad") continue;
      const root = recomputedRecipe(body.cad.root, body.bindings);
      if (root === body.cad.root) continue;
      refuseFaultyBase(body.cad.root, root);
      const part = await editor.rebuilt(body, root);
      if (part) made.push(part);
      else if (isThere(body.id)) throw new Refusal(INTERRUPTED);
    } catch (error) {
      failures.push(`${body.name}: ${sentenceOf(error)}`);
    }
  }
  if (made.length) editor.putRebuilt(made);
  return { count: made.length, failures };
}

const INTERRUPTED = "výpočet byl přerušen nebo je jádro zaneprázdněné, zkus to prosím znovu";

/** The recipe with the present values of all expressions; the very same one when no number differs. */
function recomputedRecipe(root: RecipeNode, bindings: Bindings | undefined): RecipeNode {
  const bound = readBindings(bindings);
  return bound.reduce((tree, { step: index, path, expression }) => {
    const step = historySteps(tree)[index];
    if (!step) return tree;
    const value = evaluate(expression);
    if (readNumber(step.node, path) === value) return tree;
    const field = stepFields(step.node).find(([place]) => place === path);
    if (field) refuseOutOfRange(field, value);
    const values = { [path]: storedNumber(step.node, path, value) };
    const hasOwn = (other: string) => bound.some((each) => each.step === index && each.path === other);
    return withValues(tree, step.path, withSameMeasures(step.node, values, hasOwn));
  }, root);
}
