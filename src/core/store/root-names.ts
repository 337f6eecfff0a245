/** Names of root projects: no two are equal, whatever their case. */

const LONGEST = 100;

/** A name as it is stored: without blanks around it and at most 100 characters long. */
export const cleanName = (name: unknown, fallback = "Nový projekt"): string =>
  String(name ?? "")
    .trim()
    .slice(0, LONGEST) || fallback;

const normalizeProjectName = (name: unknown): string =>
  String(name ?? "")
    .trim()
    .toLocaleLowerCase("cs");

/** The wanted name, or with a number behind it when another root has it: "Držák" becomes "Držák(1)". */
export function uniqueRootName(wanted: unknown, existing: Iterable<unknown>): string {
  const name = cleanName(wanted);
  const taken = new Set(Array.from(existing, normalizeProjectName));
  if (!taken.has(normalizeProjectName(name))) return name;
  const stem = name.replace(/\s*\([0-9]+\)\s*$/, "").trim() || name;
  for (let number = 1; number <= 999; number++) {
    const suffix = `(${number})`;
    const candidate = stem.slice(0, LONGEST - suffix.length) + suffix;
    if (!taken.has(normalizeProjectName(candidate))) return candidate;
  }
  return name;
}
