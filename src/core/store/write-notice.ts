import type { ProjectRepository } from "./projects.ts";

declare module "../platform/page-events.ts" {
  interface PageEvents {
    /** The workshop has written into its own database. */
    "trelmo-local-change": { readonly keys: readonly string[] } | undefined;
  }
}

/**
 * The same store, which names to `written` the record of each write that other devices and the backup should learn of. Pictures and
 * preferences stay on the device: noticing them would start a sync pass after every sync pass.
 */
export function noticeWrites(store: ProjectRepository, written: (key: string) => void): ProjectRepository {
  const noticed =
    <Args extends unknown[], Result>(
      write: (...args: Args) => Promise<Result>,
      keyOf: (result: Result, ...args: Args) => string,
    ) =>
    async (...args: Args): Promise<Result> => {
      const result = await write(...args);
      written(keyOf(result, ...args));
      return result;
    };
  return {
    ...store,
    create: noticed(store.create, ({ id }) => `p:${id}`),
    save: noticed(store.save, (_, id) => `p:${id}`),
    remove: noticed(store.remove, (_, id) => `p:${id}`),
    saveToLibrary: noticed(store.saveToLibrary, (_, id) => `l:${id}`),
    storeLibraryParts: noticed(store.storeLibraryParts, () => "l:"),
    editLibraryItem: noticed(store.editLibraryItem, (_, id) => `l:${id}`),
    removeFromLibrary: noticed(store.removeFromLibrary, (_, id) => `l:${id}`),
  };
}
