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
  /** Those of the last weeks. */
  readonly uses?: readonly Entry[];
}

/** Longer than devices are away from each other. */
const KEPT_MS = 30 * 86_400_000;

/** The log with one more entry. */
export function noted<Entry extends Use>({ uses = [] }: UseLog<Entry>, use: Entry): UseLog<Entry> {
  const all = [...uses, use];
  return { uses: all.filter(isRecentIn(all)) };
}

/**
 * What only the other log knows of. What was forgotten here isn't missing: it is long counted. Nor is what both had in `common`:
 * here it was taken back, by a backup from before it.
 */
export function missedUses<Entry extends Use>(
  { uses = [] }: UseLog<Entry>,
  other: UseLog<Entry>,
  common: UseLog<Entry> = {},
): readonly Entry[] {
  const known = new Set([...uses, ...(common.uses ?? [])].map(({ by }) => by));
  return (other.uses ?? []).filter(({ by }) => !known.has(by)).filter(isRecentIn(uses));
}

function isRecentIn(uses: readonly Use[]): (use: Use) => boolean {
  const newest = Math.max(...uses.map(({ at }) => Date.parse(at)));
  return ({ at }) => Date.parse(at) > newest - KEPT_MS;
}
