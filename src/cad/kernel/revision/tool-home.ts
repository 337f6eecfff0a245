/**
 * A step remembers where its tool was on the parts that it has been on since a person has put it there. As soon as one of them
 * is back, by whatever way, so is the tool.
 */
import { add, subtract } from "../../../core/geometry/vectors.ts";
import { isToolHome } from "../../../core/model/cad-schema.ts";
import { rounded } from "../../../core/model/numbers.ts";
import { hashString } from "../../../core/model/record-hash.ts";
import type { RecipeNode, ToolHome, ToolSide, ToolStay, Vec3 } from "../../../core/model/types.ts";
import { inputOf, withValues } from "../../history/history-steps.ts";
import { carried, isTyped, lengthsOf, type Move, placeOf, SHOWN, type ToolStep } from "./step-tool.ts";

/** People try a few sizes, and go back to one of them. */
const MOST_STAYS = 4;

const known = ({ home, ...step }: ToolStep): ToolHome | undefined =>
  isToolHome(home) && home.of === toolOf(step) ? home : undefined;

export const knownGrowth = (step: ToolStep): readonly ToolSide[] => known(step)?.grows ?? [];

/** Where the tool was, as if it had always had the lengths that are typed now, and so had been `moved` by them. */
export function staysOf(old: ToolStep, step: ToolStep, moved: Vec3): ToolStay[] {
  const last = { on: partUnder(old), at: placeOf(old), lengths: lengthsIn(old) };
  const earlier = known(old)?.stays.filter(({ on }) => on !== last.on) ?? [];
  const typed = lengthsOf(step).map(({ length, path }) => (isTyped(old, step, path) ? length : undefined));
  return [last, ...earlier].slice(0, MOST_STAYS).map(({ on, at, lengths }) => ({
    on,
    at: add(at, moved),
    lengths: lengths.map((length, index) => typed[index] ?? length),
  }));
}

/** The step with its tool where it was on the part that has come back; undefined on any other one. */
export function atHome(stays: readonly ToolStay[], old: ToolStep, step: ToolStep, move: Move): ToolStep | undefined {
  const part = partUnder(step);
  const paths = lengthsOf(step).map(({ path }) => path);
  const stay = stays.find(({ on, lengths }) => on === part && lengths.length === paths.length);
  if (!stay || part === partUnder(old)) return undefined;
  const lengths = paths.map((path, index) => [path, stay.lengths[index]!] as const);
  const sized = withValues(step, [], Object.fromEntries(lengths.filter(([path]) => move.isFree(path)))) as ToolStep;
  const back = carried(sized, subtract(stay.at, placeOf(sized)), move);
  return subtract(placeOf(back), stay.at).every((apart) => Math.abs(apart) < SHOWN) ? back : undefined;
}

export const withHome = (step: ToolStep, stays: readonly ToolStay[], grows: readonly ToolSide[]): ToolStep => ({
  ...step,
  home: { stays, grows, of: toolOf(step) },
});

const lengthsIn = (step: ToolStep): number[] => lengthsOf(step).map(({ length }) => length);
const toolOf = (step: ToolStep): string => hashOf([placeOf(step), lengthsIn(step)]);
const partUnder = (step: ToolStep): string => numbersOf(inputOf(step)!.node);

const hashes = new WeakMap<RecipeNode, string>();

/** A hash of the numbers that a part is made by. Edges and faces only say where its steps have come to lie. */
function numbersOf(node: RecipeNode): string {
  const inner = inputOf(node)?.node;
  const hash =
    hashes.get(node) ??
    hashOf(node, (key, value) => {
      if (COMING_ALONG.has(key)) return undefined;
      return inner && value === inner ? numbersOf(inner) : value;
    });
  hashes.set(node, hash);
  return hash;
}

const COMING_ALONG = new Set(["opens", "spans", "home", "edges", "face"]);

const hashOf = (value: unknown, read = (_: string, part: unknown) => part): string =>
  hashString(JSON.stringify(value, (key, part) => (typeof part === "number" ? rounded(part, 5) : read(key, part))));
