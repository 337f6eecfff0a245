/** The parts library: copies of whole projects and of chosen parts, under a name and tags. */
import { validDocument } from "../model/project-document.ts";
import { Refusal } from "../model/refusal.ts";
import type { Bodies, LibraryItem, ProjectDocument } from "../model/types.ts";
import type { Thumbnail } from "./projects.ts";
import { libraryKey, libraryKeys, listed, newestFirst, now, type ProjectsDb, transact } from "./projects-db.ts";

export const libraryOperations = (db: ProjectsDb) => ({
  async listLibrary() {
    const items = await transact(db, ["settings"], "readonly", (tx) =>
      tx.objectStore("settings").getAll(libraryKeys()),
    );
    // Items of an older version of the app may lack them.
    const withTags = (items as LibraryItem[]).map(({ tags = [], ...item }) => listed({ ...item, tags }));
    return newestFirst(withTags, "savedAt");
  },

  getLibraryItem: (id: string) =>
    transact(db, ["settings"], "readonly", (tx) => itemOf(tx.objectStore("settings"), id)),

  saveToLibrary: (projectId: string) =>
    transact(db, ["projects", "settings"], "readwrite", async (tx) => {
      const settings = tx.objectStore("settings");
      const project = await tx.objectStore("projects").get(projectId);
      if (!project) throw new Refusal("Projekt už neexistuje.");
      const { id, name, document, thumbnail, thumbnailVersion } = project;
      const tags = (await itemOf(settings, id))?.tags ?? [];
      const item: LibraryItem = { id, name, tags, document, thumbnail, thumbnailVersion, savedAt: now() };
      await settings.put(item, libraryKey(id));
    }),

  async storeLibraryParts({ name, tags, bodies }: { name: string; tags: readonly string[]; bodies: Bodies }) {
    const document: ProjectDocument = { bodies, photoDraft: null };
    if (!bodies.length || !validDocument(document)) throw new Refusal("Vyber platné díly.");
    const item: LibraryItem = { id: crypto.randomUUID(), name, tags, document, savedAt: now() };
    await transact(db, ["settings"], "readwrite", (tx) => tx.objectStore("settings").put(item, libraryKey(item.id)));
  },

  /** `savedAt`, by which the library is sorted, stays; `updatedAt` tells other devices which of two edits is newer. */
  async editLibraryItem(id: string, name: string, tags: readonly string[]) {
    const found = await changeItem(db, id, (item) => item && { ...item, name, tags, updatedAt: now() });
    if (!found) throw new Refusal("Položka už v Knihovně není.");
  },

  removeFromLibrary: (id: string) =>
    transact(db, ["settings"], "readwrite", (tx) => tx.objectStore("settings").delete(libraryKey(id))),
});

export const cacheItemThumbnail = (
  db: ProjectsDb,
  state: Pick<LibraryItem, "id" | "savedAt">,
  picture: Thumbnail,
): Promise<boolean> =>
  changeItem(db, state.id, (item) => (item?.savedAt === state.savedAt ? { ...item, ...picture } : undefined));

/** Writes what `change` makes of the stored item; true when it made something. */
const changeItem = (db: ProjectsDb, id: string, change: (item: LibraryItem | undefined) => LibraryItem | undefined) =>
  transact(db, ["settings"], "readwrite", async (tx) => {
    const settings = tx.objectStore("settings");
    const changed = change(await itemOf(settings, id));
    if (changed) await settings.put(changed, libraryKey(id));
    return Boolean(changed);
  });

const itemOf = async (settings: { get(key: string[]): Promise<unknown> }, id: string) =>
  (await settings.get(libraryKey(id))) as LibraryItem | undefined;
