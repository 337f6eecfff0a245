/** Tells whether two records are equal without keeping either: a hash of a text that doesn't depend on member order. */

/** The record's hash, or null for a record that isn't there. Records are not changed once they are read, so each is hashed once. */
export function hashRecord(value: unknown): string | null {
  if (value === undefined) return null;
  if (typeof value !== "object" || value === null) return hashString(stableJson(value));
  const hash = known.get(value) ?? hashString(stableJson(value));
  known.set(value, hash);
  return hash;
}

const known = new WeakMap<object, string>();

export function stableJson(value: unknown): string {
  if (typeof value !== "object" || value === null) return JSON.stringify(value) ?? "null";
  if (Array.isArray(value)) return `[${value.map(stableJson).join(",")}]`;
  const written = Object.entries(value).filter(([, member]) => member !== undefined);
  written.sort(([a], [b]) => (a < b ? -1 : 1));
  return `{${written.map(([name, member]) => `${JSON.stringify(name)}:${stableJson(member)}`).join(",")}}`;
}

/** cyrb53: 53 bits that notice a change; no protection against somebody who wants a collision. */
export function hashString(text: string): string {
  let h1 = 0xdeadbeef;
  let h2 = 0x41c6ce57;
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i);
    h1 = Math.imul(h1 ^ unit, 2654435761);
    h2 = Math.imul(h2 ^ unit, 1597334677);
  }
  h1 = Math.imul(h1 ^ (h1 >>> 16), 2246822507) ^ Math.imul(h2 ^ (h2 >>> 13), 3266489909);
  h2 = Math.imul(h2 ^ (h2 >>> 16), 2246822507) ^ Math.imul(h1 ^ (h1 >>> 13), 3266489909);
  return (4294967296 * (h2 & 2097151) + (h1 >>> 0)).toString(36);
}
