/**
 * A document for somebody who has an earlier state of it: what has stayed is not sent again, such as the megabytes of a
 * mesh when only its colour has changed. In its place stands a big integer, which no document can hold, as JSON has none.
 */

/** Shorter texts are sent as they are. */
const LARGE = 1000;

export function changesOf(value: unknown, known: unknown): unknown {
  if (typeof value === "string") return value.length >= LARGE && value === known ? SAME : value;
  if (typeof value !== "object" || value === null || typeof known !== "object" || known === null) return value;
  if (value === known) return SAME;
  if (Array.isArray(value)) {
    if (!Array.isArray(known)) return value;
    const places = new Map(known.map((entry, place) => [entry, place]));
    return value.map((entry, index) => {
      const place = typeof entry === "object" && entry !== null ? places.get(entry) : undefined;
      return place === undefined ? changesOf(entry, counterpart(entry, index, known)) : BigInt(place);
    });
  }
  const counterparts = known as Readonly<Record<string, unknown>>;
  return Object.fromEntries(
    Object.entries(value).map(([key, member]) => [
      key,
      changesOf(member, Object.hasOwn(counterparts, key) ? counterparts[key] : undefined),
    ]),
  );
}

export function withChanges(changes: unknown, known: unknown): unknown {
  if (changes === SAME) return known;
  if (typeof changes !== "object" || changes === null) return changes;
  if (Array.isArray(changes)) {
    const list = Array.isArray(known) ? known : [];
    return changes.map((entry, index) =>
      typeof entry === "bigint" ? list[Number(entry)] : withChanges(entry, counterpart(entry, index, list)),
    );
  }
  const counterparts = (known ?? {}) as Readonly<Record<string, unknown>>;
  return Object.fromEntries(
    Object.entries(changes).map(([key, member]) => [
      key,
      withChanges(member, Object.hasOwn(counterparts, key) ? counterparts[key] : undefined),
    ]),
  );
}

/** Stands for the same member of the known record; among the entries of a list a number names the place of the known one. */
const SAME = 0n;

/** The known entry of which this one is a later state: that with its id, or else that at its place. */
function counterpart(entry: unknown, index: number, known: readonly unknown[]): unknown {
  const id = idOf(entry);
  return id === undefined ? known[index] : known.find((other) => idOf(other) === id);
}

const idOf = (entry: unknown) => (entry as { id?: unknown } | null | undefined)?.id;
