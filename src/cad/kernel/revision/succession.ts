/** Which edge or face of a changed part is which one of before, among those of the same name. */
import type { Vec3 } from "../../../core/model/types.ts";

export interface Named {
  readonly name: string;
  /** Tells those of the same name apart. */
  readonly at: Vec3;
}

/** In the order in which they lie along the direction where they are farthest apart; that outlives a change of sizes. */
function inOrder<Item extends Named>(items: readonly Item[], like: readonly Named[] = items): Item[] {
  const spread = (axis: number) => {
    const values = like.map(({ at }) => at[axis]!);
    return Math.max(...values) - Math.min(...values);
  };
  const axes = [0, 1, 2].sort((a, b) => spread(b) - spread(a));
  return items.toSorted((a, b) => {
    const axis = axes.find((each) => Math.abs(a.at[each]! - b.at[each]!) > 1e-3);
    return axis === undefined ? 0 : a.at[axis]! - b.at[axis]!;
  });
}

/** What some of the old things have become; empty when that can't be told. */
export function successors<Item extends Named>(
  picked: readonly Item[],
  old: readonly Item[],
  now: readonly Item[],
): Item[] {
  const names = new Set(picked.map(({ name }) => name));
  return [...names].flatMap((name) => {
    const isAlike = (item: Item) => item.name === name;
    const [were, chosen] = [inOrder(old.filter(isAlike)), picked.filter(isAlike)];
    const are = inOrder(now.filter(isAlike), were);
    if (were.length === are.length) return chosen.map((item) => are[were.indexOf(item)]!);
    // Whatever it has been split into, or put together from, is meant as long as all of it was.
    return chosen.length === were.length ? are : [];
  });
}

/** The thing of before that this one was, or was a piece of. */
export function predecessor<Item extends Named>(item: Item, now: readonly Item[], old: readonly Item[]) {
  const isAlike = ({ name }: Named) => name === item.name;
  const were = inOrder(old.filter(isAlike));
  const are = inOrder(now.filter(isAlike), were);
  return were[were.length === are.length ? are.indexOf(item) : 0];
}

/** What lay under something that has gone with its step: both by their names. */
export type Beneath = (name: string) => string | undefined;

/**
 * A thing of before, or all of its name where some were split or put together, and what that has become. Where it has gone,
 * what lay beneath takes its place.
 */
export function heirs<Item extends Named>(
  item: Item,
  old: readonly Item[],
  now: readonly Item[],
  beneath: Beneath,
): [Item[], Item[]] {
  const called = (items: readonly Item[], wanted: string | undefined) => items.filter(({ name }) => name === wanted);
  const were = inOrder(called(old, item.name));
  const are = inOrder(called(now, item.name), were);
  if (!are.length) {
    const under = beneath(item.name);
    const lay = called(old, under);
    return [lay.length ? lay : were, called(now, under)];
  }
  return were.length === are.length ? [[item], [are[were.indexOf(item)]!]] : [were, are];
}
