/**
 * Two sides, devices or windows, have changed a value since they last had it in common. What only one has changed is taken
 * from there. Where both have written the same, one entry stands and the other is named: nothing is given up in silence.
 */
import { type Fields, isRecord } from "./checks.ts";
import { hashRecord, hashString, stableJson } from "./record-hash.ts";

export interface Sides<Value = unknown> {
  /** Undefined when nothing is known to be in common: then all that either side has counts as new. */
  readonly common: Value | undefined;
  readonly later: Value;
  readonly earlier: Value;
}

export interface Dispute {
  /**
   * Both wrote it; both counted it, and it was added up; one deleted what the other has edited; a price is in another currency;
   * a part was made with other parameters than those that stand.
   */
  readonly why: "both" | "sum" | "deleted" | "currency" | "outdated";
  /** The names of the members, and of list entries, that lead to the value. */
  readonly path: readonly string[];
  readonly stands?: unknown;
  readonly lost?: unknown;
}

export interface Joining {
  /** The side whose prices stand, where the two reckon in different currencies. */
  readonly prices?: "later" | "earlier" | undefined;
  /** What is in common is a guess, or nobody takes such a thing back: a list entry that only one side has is new there. */
  readonly keepsAll?: boolean | undefined;
  dispute(found: Dispute): void;
}

/** What becomes of a value; undefined when it is gone. */
export type Join = (sides: Sides, joining: Joining) => unknown;

/** A picture as a text, or a note that nobody would compare by heart. */
const LONG = 1000;

/** As much of a record as it takes to tell later what has changed in it. Long texts and models go by their hashes. */
export function abridged(value: unknown): unknown {
  if (typeof value === "string") return value.length > LONG ? `#${hashString(value)}` : value;
  if (Array.isArray(value)) return value.map(abridged);
  if (!isRecord(value)) return value;
  const members = Object.entries(value).map(([name, member]) => [
    name,
    name === "document" && isRecord(member) ? hashRecord(member) : abridged(member),
  ]);
  return Object.fromEntries(members);
}

export const isSame = (one: unknown, other: unknown): boolean =>
  one === other || stableJson(abridged(one)) === stableJson(abridged(other));

/** A form that was saved leaves such a value where there was none: nobody has entered it. */
const isNothing = (value: unknown) => value === undefined || value === null || value === "" || value === false;

/** Asks `join` only where both sides have changed the value, and differently. */
const whereBoth =
  (join: Join): Join =>
  (sides, joining) => {
    const { common, later, earlier } = sides;
    if (isSame(later, earlier) || isSame(earlier, common)) return later;
    if (isSame(later, common)) return earlier;
    const isEntered = [common, later, earlier].map((value) => !isNothing(value));
    if (isEntered[0] || (isEntered[1] && isEntered[2])) return join(sides, joining);
    return isEntered[2] ? earlier : later;
  };

/**
 * The same for a record or a list, whose parts are joined one by one. They are asked about a change of one side, too, where a
 * price may be in another currency, or an entry that is missing there can't have been deleted.
 */
const whereParts = (join: Join): Join => {
  const plain = whereBoth(join);
  return (sides, joining) => (joining.prices || joining.keepsAll ? join : plain)(sides, joining);
};

/** The joining of one part, whose disputes are named by the way to it. */
const within = (joining: Joining, name: string): Joining => ({
  ...joining,
  dispute: (found) => joining.dispute({ ...found, path: [name, ...found.path] }),
});

/** Only one can stay, as a whole: the later one. */
export const single: Join = whereBoth(({ later, earlier }, { dispute }) => {
  // Where nothing stands, nothing gives way.
  if (earlier !== undefined) dispute({ why: "both", path: [], stands: later, lost: earlier });
  return later;
});

/** A single value that is too large to compare, or to remember, otherwise than by its hash. */
export const large: Join = (sides, joining) => {
  const [common, later, earlier] = [sides.common, sides.later, sides.earlier].map((value) =>
    isRecord(value) ? hashRecord(value) : value,
  );
  return single({ common, later, earlier }, joining) === later ? sides.later : sides.earlier;
};

/** Records are joined member by member; anything else is a single value. */
const usual: Join = (sides, joining) =>
  isRecord(sides.later) && isRecord(sides.earlier) ? members()(sides, joining) : single(sides, joining);

/** A record, with what is to become of some of its members. Those that stand `together` make sense only with each other. */
export function members(
  joins: Readonly<Record<string, Join>> = {},
  together: readonly (readonly [string, ...string[]])[] = [],
): Join {
  const grouped = new Set(together.flat());
  return whereParts((sides, joining) => {
    const [common, later, earlier] = [sides.common, sides.later, sides.earlier].map((side) =>
      isRecord(side) ? side : {},
    ) as [Fields, Fields, Fields];
    const joined = new Map<string, unknown>();
    for (const name of new Set([later, earlier].flatMap((side) => Object.keys(side)))) {
      if (grouped.has(name)) continue;
      const part = { common: common[name], later: later[name], earlier: earlier[name] };
      joined.set(name, (joins[name] ?? usual)(part, within(joining, name)));
    }
    for (const names of together) {
      const [first] = names;
      const partOf = (side: Fields) =>
        names.some((name) => side[name] !== undefined)
          ? Object.fromEntries(names.map((name) => [name, side[name]]))
          : undefined;
      const part = { common: partOf(common), later: partOf(later), earlier: partOf(earlier) };
      const group = (joins[first] ?? single)(part, within(joining, first));
      for (const entry of Object.entries(group ?? {})) joined.set(...entry);
    }
    return Object.fromEntries([...joined].filter(([, value]) => value !== undefined));
  });
}

/** A list whose entries go by a name. What was deleted on one side goes, unless the other has edited it. */
export const entries = (nameOf: (entry: unknown) => string | undefined, join: Join = usual): Join =>
  whereParts((sides, joining) => {
    const common = byName(sides.common, nameOf);
    const later = byName(sides.later, nameOf);
    const earlier = byName(sides.earlier, nameOf);

    /** What becomes of an entry that only this side has. */
    function alone(name: string, side: "later" | "earlier"): unknown[] {
      const [entry, before] = [(side === "later" ? later : earlier).get(name), common.get(name)];
      if (before !== undefined && isSame(entry, before) && !joining.keepsAll) return [];
      const inside = within(joining, titleIn(entry) ?? name);
      if (before !== undefined && !joining.keepsAll) inside.dispute({ why: "deleted", path: [], stands: entry });
      const foreign = joining.prices && joining.prices !== side && isRecord(entry);
      return [foreign ? join({ common: undefined, later: {}, earlier: {}, [side]: entry }, inside) : entry];
    }

    const joined = [...later].flatMap(([name, entry]) => {
      if (!earlier.has(name)) return alone(name, "later");
      const part = { common: common.get(name), later: entry, earlier: earlier.get(name) };
      return [join(part, within(joining, titleIn(entry) ?? name))];
    });
    // What is new there stands before the entry that follows it there.
    const others = [...earlier.keys()];
    for (const [place, name] of [...others.entries()].reverse()) {
      if (later.has(name)) continue;
      const next = joined.findIndex((entry) => nameOf(entry) === others[place + 1]);
      joined.splice(next < 0 ? joined.length : next, 0, ...alone(name, "earlier"));
    }
    return joined;
  });

/** What a person calls an entry: many go by an id. */
function titleIn(entry: unknown): string | undefined {
  const title = isRecord(entry) ? (entry.name ?? entry.number) : undefined;
  return typeof title === "string" ? title : undefined;
}

/** What has no name cannot be told from others, and is none of the app's entries. */
function byName(list: unknown, nameOf: (entry: unknown) => string | undefined): Map<string, unknown> {
  const named = new Map<string, unknown>();
  for (const entry of Array.isArray(list) ? list : []) {
    let name = nameOf(entry);
    while (name !== undefined && named.has(name)) name += " ";
    if (name !== undefined) named.set(name, entry);
  }
  return named;
}

/** A count takes what both sides have added or taken away. Two who counted the same shelf look just like that, so it is named. */
export const amount: Join = whereBoth((sides, joining) => {
  const { common, later, earlier } = sides;
  if (typeof common !== "number" || typeof later !== "number" || typeof earlier !== "number") {
    return single(sides, joining);
  }
  const stands = Math.max(0, later + earlier - common);
  joining.dispute({ why: "sum", path: [], stands });
  return stands;
});

/** A price means nothing without its currency: it comes from the side whose currency stands, and is unknown where that has none. */
export const price: Join = (sides, joining) => {
  const { prices, keepsAll } = joining;
  if (!prices) return usual(sides, joining);
  const [stands, lost] = prices === "later" ? [sides.later, sides.earlier] : [sides.earlier, sides.later];
  const isKnown = !keepsAll && isSame(lost, sides.common);
  const value = stands ?? (typeof lost === "number" ? 0 : undefined);
  // Nothing costs nothing in any currency.
  const isEntered = lost !== undefined && !isKnown && !isSame(lost, value);
  if (isEntered) joining.dispute({ why: "currency", path: [], stands, lost });
  return value;
};

/** The currency itself comes from the same side as the prices. */
export const currency: Join = (sides, joining) => {
  if (!joining.prices) return single(sides, joining);
  const { common, later, earlier } = sides;
  const [stands, lost] = joining.prices === "later" ? [later, earlier] : [earlier, later];
  if (lost !== undefined && !isSame(lost, common)) joining.dispute({ why: "both", path: [], stands, lost });
  return stands;
};

/** Of two times, or of two records `at` a time, the newer one. Nothing is lost with the other. */
export const newest: Join = whereBoth(({ later, earlier }) => {
  const [one, other] = [later, earlier].map((side) => timeOf(isRecord(side) ? side.at : side));
  return Number(other) > Number(one) ? earlier : later;
});

const timeOf = (value: unknown): number => (typeof value === "number" ? value : Date.parse(String(value)) || 0);

/**
 * Members of which one is the time when somebody has chosen the others: the newer choice stands, whichever record is later.
 * Whoever has chosen the same on both sides loses nothing. Without a `choice` only the last time counts.
 */
export const chosenAt = (time: string, choice?: string): Join =>
  whereBoth(({ later, earlier }, { dispute }) => {
    const [one, other] = [later, earlier] as [Fields, Fields];
    const [stands, lost] = timeOf(other[time]) > timeOf(one[time]) ? [other, one] : [one, other];
    if (choice && !isSame(stands[choice], lost[choice])) {
      dispute({ why: "both", path: [], stands: stands[choice], lost: lost[choice] });
    }
    return stands;
  });

/** Nobody takes it back: what one side lacks, it hasn't heard of. What both have is joined like everything else. */
export const lasting =
  (join: Join): Join =>
  (sides, joining) =>
    sides.later === undefined || sides.earlier === undefined
      ? (sides.later ?? sides.earlier)
      : join(sides, { ...joining, keepsAll: true });
