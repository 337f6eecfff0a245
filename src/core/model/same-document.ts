/**
 * Whether two plain values have the same JSON text, found without writing it: a project may hold megabytes of triangles.
 * As in JSON text the order of members counts, and members without a value don't exist.
 */
export function sameDocument(one: unknown, other: unknown): boolean {
  const a = written(one);
  const b = written(other);
  if (a === b) return true;
  if (typeof a !== "object" || typeof b !== "object" || a === null || b === null) return false;
  if (Array.isArray(a) || Array.isArray(b)) {
    return (
      Array.isArray(a) &&
      Array.isArray(b) &&
      a.length === b.length &&
      a.every((entry, index) => sameDocument(entry, b[index]))
    );
  }
  const first = writtenMembers(a);
  const second = writtenMembers(b);
  return (
    first.length === second.length &&
    first.every(([key, value], index) => key === second[index]?.[0] && sameDocument(value, second[index]?.[1]))
  );
}

/**
 * The same value, made of `known` as far as the two are equal. What is unchanged keeps its identity, by which the editor
 * tells what it has drawn and the saving what is stored; large texts are held once. List entries with ids are compared by
 * them, others by their places.
 */
export function withKnownParts<Value>(value: Value, known: unknown): Value {
  if (value === known) return known as Value;
  if (typeof value !== "object" || typeof known !== "object" || value === null || known === null) return value;
  if (Array.isArray(value) !== Array.isArray(known)) return value;
  if (Array.isArray(value)) return listWithKnownParts(value, known as readonly unknown[]) as Value;
  const old = Object.entries(known);
  const counterparts = new Map(old);
  const entries = Object.entries(value).map(([key, member]) => [key, withKnownParts(member, counterparts.get(key))]);
  const isKnown =
    entries.length === old.length &&
    entries.every(([key, member], index) => key === old[index]?.[0] && member === old[index]?.[1]);
  return isKnown ? (known as Value) : Object.fromEntries(entries);
}

function listWithKnownParts(list: readonly unknown[], known: readonly unknown[]): readonly unknown[] {
  const nameOf = (entry: unknown, index: number) => (entry as { id?: unknown } | null)?.id ?? index;
  const counterparts = new Map(known.map((entry, index) => [nameOf(entry, index), entry]));
  const entries = list.map((entry, index) => withKnownParts(entry, counterparts.get(nameOf(entry, index))));
  const isKnown = entries.length === known.length && entries.every((entry, index) => entry === known[index]);
  return isKnown ? known : entries;
}

const writtenMembers = (value: object) => Object.entries(value).filter(([, member]) => member !== undefined);

/** JSON knows neither `undefined` in a list nor numbers that aren't finite. */
const written = (value: unknown) =>
  value === undefined || (typeof value === "number" && !Number.isFinite(value)) ? null : value;
