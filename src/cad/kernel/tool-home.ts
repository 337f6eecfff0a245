/**
 * A step remembers its home: the part on which a person has put its tool, and its place there. It has to leave that when the
 * part changes, and is back as soon as the part is, by whatever way.
 */
import { add, subtract } from "../../core/geometry/vectors.ts";
import { rounded } from "../../core/model/numbers.ts";
import { hashString } from "../../core/model/record-hash.ts";
import type { RecipeNode, ToolHome, ToolSide, Vec3 } from "../../core/model/types.ts";
import { inputOf, withValues } from "../history/history-steps.ts";
import { isTyped, lengthsOf, type Move, placeOf, SHOWN, shifted, type ToolStep } from "./step-tool.ts";

const lengthsIn = (step: ToolStep): number[] => lengthsOf(step).map(({ length }) => length);

export const homeOf = (step: ToolStep, grows: readonly ToolSide[]): ToolHome => ({
  on: numbersOf(inputOf(step)!.node),
  at: placeOf(step),
  lengths: lengthsIn(step),
  grows,
  of: toolOf(step),
});

/** Undefined also where an earlier version of the app has moved the tool since: it doesn't know of homes. */
export const knownHome = (step: ToolStep): ToolHome | undefined =>
  step.home?.of === toolOf(step) ? step.home : undefined;

/** The home after the step's own lengths were changed, and its tool was `moved` by that: they count there, too. */
export function changedHome(home: ToolHome, old: ToolStep, step: ToolStep, moved: Vec3): ToolHome {
  const lengths = lengthsOf(step).map(({ length, path }, index) =>
    isTyped(old, step, path) ? length : home.lengths[index]!,
  );
  return { ...home, at: add(home.at, moved), lengths };
}

/** The home as it is written down with the step. */
export const homeWith = (home: ToolHome, step: ToolStep): ToolHome => ({ ...home, of: toolOf(step) });

/** The step with its tool at home, if the part has come back there. */
export function atHome(
  home: ToolHome,
  old: ToolStep,
  step: ToolStep,
  { isFree, face }: Pick<Move, "isFree" | "face">,
): ToolStep | undefined {
  const [was, is] = [old, step].map((each) => numbersOf(inputOf(each)!.node));
  if (home.on !== is || home.on === was) return undefined;
  const lengths = lengthsOf(step).map(({ path }, index) => [path, home.lengths[index]!] as const);
  const sized = withValues(step, [], Object.fromEntries(lengths.filter(([path]) => isFree(path)))) as ToolStep;
  const next = sized.kind === "feature" && face ? { ...sized, face } : sized;
  const back = shifted(next, subtract(home.at, placeOf(next)), isFree);
  return subtract(placeOf(back), home.at).every((apart) => Math.abs(apart) < SHOWN) ? back : undefined;
}

const hashes = new WeakMap<RecipeNode, string>();

/** A hash of the numbers that a part is made by. Edges and faces only say where its steps have come to lie. */
function numbersOf(node: RecipeNode): string {
  const known = hashes.get(node);
  if (known !== undefined) return known;
  const inner = inputOf(node)?.node;
  const hash = hashOf(node, (key, value) => {
    if (COMING_ALONG.has(key)) return undefined;
    return inner && value === inner ? numbersOf(inner) : value;
  });
  hashes.set(node, hash);
  return hash;
}

const COMING_ALONG = new Set(["opens", "spans", "home", "edges", "face"]);

const toolOf = (step: ToolStep): string => hashOf([placeOf(step), lengthsIn(step)]);

const hashOf = (value: unknown, read = (_: string, part: unknown) => part): string =>
  hashString(JSON.stringify(value, (key, part) => (typeof part === "number" ? rounded(part, 5) : read(key, part))));
