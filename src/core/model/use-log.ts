/**
 * What was taken off a stock lately. By it a device knows what another one has taken at the same time, so that a count which
 * both have changed comes out right.
 */

interface Use {
  /** What it was taken for: the id of an order or a print. */
  readonly by: number;
  readonly at: string;
}

export interface UseLog<Entry extends Use> {
  /** The last ones, the newest at the end. */
  readonly uses?: readonly Entry[];
  /** The time of the last one that is no longer listed. */
  readonly usesSince?: string;
}

const USES_KEPT = 20;

/** The log with one more entry. */
export function noted<Entry extends Use>(log: UseLog<Entry>, use: Entry): UseLog<Entry> {
  const uses = [...(log.uses ?? []), use].sort((a, b) => Number(a.at > b.at) - Number(a.at < b.at));
  const forgotten = uses.slice(0, -USES_KEPT).at(-1);
  return { uses: uses.slice(-USES_KEPT), ...(forgotten && { usesSince: forgotten.at }) };
}

/** What only the other log knows of. */
export function missedUses<Entry extends Use>(log: UseLog<Entry>, other: UseLog<Entry>): readonly Entry[] {
  const known = new Set(log.uses?.map(({ by }) => by));
  return (other.uses ?? []).filter(({ by, at }) => !known.has(by) && at > (log.usesSince ?? ""));
}
