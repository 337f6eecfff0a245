/**
 * A copy of a plain record that shares nothing changeable with the original. Texts are shared, so even a project of
 * many megabytes is copied in a moment. A key named `__proto__` is dropped: assigned, it would become the copy's
 * prototype and smuggle in values that no validator has seen.
 */
export function cloneDocument<T>(value: T): T {
  if (Array.isArray(value)) return value.map(cloneDocument) as T;
  if (typeof value !== "object" || value === null) return value;
  const copy: Record<string, unknown> = {};
  for (const key of Object.keys(value)) {
    if (key !== "__proto__") copy[key] = cloneDocument((value as Record<string, unknown>)[key]);
  }
  return copy as T;
}
