/** Asks the browser not to throw the projects away when space runs low. The app works the same when it refuses. */
export async function keepStorage(): Promise<void> {
  try {
    if (!(await navigator.storage.persisted())) await navigator.storage.persist();
  } catch {
    // Not every browser offers it.
  }
}
