/**
 * Fields that mean one measure, such as the two diameters of a circle, follow each other until somebody gives each of them a
 * number of its own. `same` names those that go with a field.
 */
export function typeTogether(
  fields: ReadonlyMap<string, HTMLInputElement>,
  same: (name: string) => readonly string[],
): { forget(): void } {
  const typed = new Set<string>();
  for (const [name, field] of fields) {
    field.addEventListener("input", () => {
      typed.add(name);
      for (const other of same(name)) {
        const follower = typed.has(other) ? undefined : fields.get(other);
        if (follower) follower.value = field.value;
      }
    });
  }
  return { forget: () => typed.clear() };
}
