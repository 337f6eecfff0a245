/** The parts library: copies of whole projects and of chosen parts, under a name and tags. */

import { validDocument } from "../model/project-document.ts";
import { Refusal } from "../model/refusal.ts";
import type { LibraryItem, ListedItem, ProjectDocument } from "../model/types.ts";
import { cardOf, pictureOn, putCard, readCard, readCards, removeCard } from "./cards.ts";
import { settledCard } from "./project-records.ts";
import type { NewParts } from "./projects.ts";
import {
  BOTH,
  libraryKey,
  newestFirst,
  now,
  type ProjectsDb,
  type Reading,
  rangeUnder,
  transact,
  type Writing,
} from "./projects-db.ts";
import { upkeep } from "./upkeep.ts";

export const libraryOperations = (db: ProjectsDb) => ({
  async listLibrary() {
    const { cards, missing } = await transact(db, BOTH, "readonly", async (tx) => {
      const keys = await tx.objectStore("settings").getAllKeys(rangeUnder("library"));
      return readCards(
        tx,
        "library",
        keys.map((key) => String(key[1])),
      );
    });
    for (const id of missing) cards.push(...(await firstCard(db, id)));
    // Items of an older version of the app may lack them.
    return newestFirst(
      cards.map(({ tags = [], ...item }) => ({ ...item, tags })),
      "savedAt",
    );
  },

  getLibraryItem: (id: string): Promise<LibraryItem | undefined> =>
    transact(db, BOTH, "readonly", async (tx) => {
      const [item, card] = await Promise.all([itemOf(tx, id), readCard(tx, "library", id)]);
      return item && card && isCurrent(card, item) ? { ...item, ...pictureOn(card) } : item;
    }),

  saveToLibrary: (projectId: string) =>
    transact(db, BOTH, "readwrite", async (tx) => {
      const project = await tx.objectStore("projects").get(projectId);
      if (!project) throw new Refusal("Projekt už neexistuje.");
      if (!validDocument(project.document)) throw new Refusal("Model obsahuje neplatné údaje.");
      const { id, name, document } = project;
      const picture = pictureOn(await settledCard(tx, project));
      const tags = (await itemOf(tx, id))?.tags ?? [];
      await putItem(tx, { id, name, tags, document, ...picture, savedAt: now() });
    }),

  async storeLibraryParts({ id = crypto.randomUUID(), name, tags, bodies }: NewParts) {
    const document: ProjectDocument = { bodies, photoDraft: null };
    if (!bodies.length || !validDocument(document)) throw new Refusal("Vyber platné díly.");
    const item: LibraryItem = { id, name, tags, document, savedAt: now() };
    await transact(db, BOTH, "readwrite", (tx) => putItem(tx, item));
  },

  /** `savedAt`, by which the library is sorted, stays; `updatedAt` tells other devices which of two edits is newer. */
  editLibraryItem: (id: string, name: string, tags: readonly string[]) =>
    transact(db, BOTH, "readwrite", async (tx) => {
      const item = await itemOf(tx, id);
      if (!item) throw new Refusal("Položka už v Knihovně není.");
      const card = await readCard(tx, "library", id);
      await putItem(tx, {
        ...item,
        ...(card && isCurrent(card, item) && pictureOn(card)),
        name,
        tags,
        updatedAt: now(),
      });
    }),

  removeFromLibrary: (id: string) => transact(db, BOTH, "readwrite", (tx) => removeItem(tx, id)),
});

/** An item and its card change together. */
export async function putItem(tx: Writing, item: LibraryItem): Promise<ListedItem> {
  await tx.objectStore("settings").put(item, libraryKey(item.id));
  return putCard(tx, "library", cardOf(item));
}

export async function removeItem(tx: Writing, id: string): Promise<void> {
  await tx.objectStore("settings").delete(libraryKey(id));
  await removeCard(tx, "library", id);
}

export const itemOf = async (tx: Reading, id: string) =>
  (await tx.objectStore("settings").get(libraryKey(id))) as LibraryItem | undefined;

const isCurrent = (card: ListedItem, { savedAt, updatedAt }: LibraryItem) =>
  card.savedAt === savedAt && card.updatedAt === updatedAt;

/** An item of an earlier version of the app gets its card when it is first listed; one that the disk refuses is listed all the same. */
export async function firstCard(db: ProjectsDb, id: string): Promise<ListedItem[]> {
  const item = await transact(db, BOTH, "readonly", (tx) => itemOf(tx, id));
  if (!item) return [];
  const card = cardOf(item);
  await upkeep(db, (tx) => putCard(tx, "library", card)).catch(() => {});
  return [card];
}
