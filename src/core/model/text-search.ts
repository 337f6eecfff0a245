/** The comparable form of a text: no diacritics, case or punctuation. */
export function fold(value: unknown): string {
  if (!value) return "";
  return String(value)
    .replaceAll("ß", "ss")
    .replace(/[łŁ]/g, "l")
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, " ")
    .trim();
}

type Field = string | null | undefined;

/** Whether every word of the query occurs somewhere in the fields. An empty query matches everything. */
export function matchesQuery(query: string, ...fields: (Field | readonly Field[])[]): boolean {
  const words = fold(query);
  if (!words) return true;
  const haystack = fold(fields.flat().filter(Boolean).join(" "));
  return words.split(" ").every((word) => haystack.includes(word));
}
