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
  const first = members(a);
  const second = members(b);
  return (
    first.length === second.length &&
    first.every(([key, value], index) => key === second[index]?.[0] && sameDocument(value, second[index]?.[1]))
  );
}

const members = (value: object) => Object.entries(value).filter(([, member]) => member !== undefined);

/** JSON knows neither `undefined` in a list nor numbers that aren't finite. */
const written = (value: unknown) =>
  value === undefined || (typeof value === "number" && !Number.isFinite(value)) ? null : value;
