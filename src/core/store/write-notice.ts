import type { ProjectRepository } from "./projects.ts";

declare module "../platform/page-events.ts" {
  interface PageEvents {
    /** The workshop has written into its own database. */
    "trelmo-local-change": undefined;
  }
}

/**
 * The same store, which calls `written` after each write that other devices and the backup should learn of. Pictures and
 * preferences stay on the device: noticing them would start a sync pass after every sync pass.
 */
export function noticeWrites(store: ProjectRepository, written: () => void): ProjectRepository {
  const noticed =
    <Args extends unknown[], Result>(write: (...args: Args) => Promise<Result>) =>
    async (...args: Args): Promise<Result> => {
      const result = await write(...args);
      written();
      return result;
    };
  return {
    ...store,
    create: noticed(store.create),
    save: noticed(store.save),
    remove: noticed(store.remove),
    saveToLibrary: noticed(store.saveToLibrary),
    storeLibraryParts: noticed(store.storeLibraryParts),
    editLibraryItem: noticed(store.editLibraryItem),
    removeFromLibrary: noticed(store.removeFromLibrary),
  };
}
