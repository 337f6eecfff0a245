/**
 * What was taken off a stock lately. By it a device knows what another one has taken at the same time, so that a count which
 * both have changed comes out right.
 */

export interface Use {
  /** What it was taken for: the id of an order or a print. */
  readonly by: number;
  readonly at: string;
}

export interface UseLog<Entry extends Use> {
  /** The last ones, and all of the last weeks. */
  readonly uses?: readonly Entry[];
}

const KEPT_MS = 30 * 86_400_000;
/** So many stay however old they are: devices may be away from each other for a summer, and a clock may have been ahead. */
const MOST_OLD = 50;

/** The log with one more entry. */
export function noted<Entry extends Use>({ uses = [] }: UseLog<Entry>, use: Entry): UseLog<Entry> {
  const all = [...uses, use];
  const isRecent = isRecentIn(all);
  return { uses: all.filter((each, place) => place >= all.length - MOST_OLD || isRecent(each)) };
}

/**
 * What only the other log knows of. What both had in `common` isn't missing: here it was taken back, by a backup from before it.
 * Nor is what was forgotten here, as it is long counted. Unless it is sure what is in common, the times have to tell that.
 */
export function missedUses<Entry extends Use>(
  { uses = [] }: UseLog<Entry>,
  other: UseLog<Entry>,
  common: UseLog<Entry> = {},
  isSure = false,
): readonly Entry[] {
  const { uses: theirs = [] } = other;
  const known = new Set([...uses, ...(common.uses ?? [])].map(({ by }) => by));
  const isRecent = isRecentIn(uses);
  // The first ones are forgotten first. What stands there behind the first one here came later, whatever a clock has said.
  const first = theirs.findIndex(({ by }) => by === uses[0]?.by);
  const isLater = (use: Entry, place: number) => (first >= 0 && place > first) || use.at > String(uses[0]?.at);
  return theirs.filter((use, place) => !known.has(use.by) && (isSure || isRecent(use) || isLater(use, place)));
}

/** By the last one, as a clock may have been ahead before. */
function isRecentIn(uses: readonly Use[]): (use: Use) => boolean {
  const last = Date.parse(uses.at(-1)?.at ?? "") || 0;
  return ({ at }) => Date.parse(at) > last - KEPT_MS;
}
