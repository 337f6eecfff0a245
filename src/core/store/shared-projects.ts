/** The projects and the parts library as other devices know them. */
import { sameDocument } from "../model/same-document.ts";
import { type MergeView, type RecordChange, type RecordKey, wasEdited } from "../model/shared-records.ts";
import type { LibraryItem, StoredProject } from "../model/types.ts";
import { withDatabase } from "./local-db.ts";
import { libraryKey, libraryKeys, now, openProjectsDb, transact } from "./projects-db.ts";
import { versionsAfter, withVersion } from "./recovery.ts";

const idOf = (key: RecordKey): string => key.slice(2);

/** Saved versions, pictures and the count of changes belong to this device. */
function portable(record: Partial<StoredProject | LibraryItem> | undefined): unknown {
  if (!record) return undefined;
  const { recovery, revision, thumbnail, thumbnailVersion, ...shared } = record as Partial<StoredProject>;
  return shared;
}

export const readProjects = <As>(as: (record: unknown) => As) =>
  withDatabase(openProjectsDb(), async (db) => {
    const tx = db.transaction(["projects", "settings"]);
    const records: [RecordKey, As][] = [];
    // One by one: with their saved versions, all projects together may be more than a phone can hold.
    let project = await tx.objectStore("projects").openCursor();
    while (project) {
      records.push([`p:${project.value.id}`, as(portable(project.value))]);
      project = await project.continue();
    }
    const items = (await tx.objectStore("settings").getAll(libraryKeys())) as LibraryItem[];
    return [...records, ...items.map((item): [RecordKey, As] => [`l:${item.id}`, as(portable(item))])];
  });

export const findProjects = (keys: readonly RecordKey[]) =>
  withDatabase(openProjectsDb(), async (db) => {
    const found: [RecordKey, unknown][] = [];
    for (const key of keys) {
      const id = idOf(key);
      const stored = key.startsWith("l:") ? await db.get("settings", libraryKey(id)) : await db.get("projects", id);
      found.push([key, portable(stored as StoredProject | LibraryItem | undefined)]);
    }
    return found;
  });

export const writeProjects = (changes: readonly RecordChange[], merged: MergeView | undefined) =>
  withDatabase(openProjectsDb(), (db) =>
    transact(db, ["projects", "settings"], "readwrite", async (tx) => {
      const projects = tx.objectStore("projects");
      const settings = tx.objectStore("settings");
      const written: RecordKey[] = [];
      for (const { key, value } of changes) {
        const id = idOf(key);
        if (key.startsWith("l:")) {
          const stored = (await settings.get(libraryKey(id))) as LibraryItem | undefined;
          if (wasEdited(key, portable(stored), merged)) continue;
          if (value === undefined) await settings.delete(libraryKey(id));
          else await settings.put({ ...(value as LibraryItem), thumbnail: null, thumbnailVersion: 0 }, libraryKey(id));
        } else {
          const stored = await projects.get(id);
          if (wasEdited(key, portable(stored), merged)) continue;
          if (value !== undefined) {
            await projects.put(received(id, value as StoredProject, stored, merged?.overruled.has(key)));
          } else if (merged && stored?.recovery?.some(({ unsent }) => unsent)) {
            await projects.put(editedNow(stored));
            continue;
          } else await projects.delete(id);
        }
        written.push(key);
      }
      return written;
    }),
  );

/**
 * Another device has deleted a project without knowing of an edit that only this one has, as a saved version. From now on
 * the project counts as edited, so that the next merge lets it live; whoever deletes it after that means it.
 */
const editedNow = (stored: StoredProject): StoredProject => ({
  ...stored,
  updatedAt: now(),
  recovery: stored.recovery.map(({ unsent, ...version }) => version),
});

/** Another device's project as it is stored here. What it replaces becomes a saved version. */
const received = (
  id: string,
  project: StoredProject,
  stored: StoredProject | undefined,
  isUnsent = false,
): StoredProject => ({
  ...project,
  id,
  revision: (stored?.revision ?? 0) + 1,
  recovery: stored ? versionsAfter(stored, project.document, isUnsent ? { unsent: true } : {}) : [],
  thumbnail: null,
  thumbnailVersion: 0,
});

/**
 * Keeps the projects of other devices that gave way in a merge among the saved versions of the ones that stayed. Returns
 * those for which there is no project any more.
 */
export async function keepLosingVersions(losers: readonly RecordChange[]): Promise<RecordKey[]> {
  const lost = losers.filter(({ key, value }) => key.startsWith("p:") && (value as Partial<StoredProject>)?.document);
  if (!lost.length) return [];
  return withDatabase(openProjectsDb(), (db) =>
    transact(db, ["projects"], "readwrite", async (tx) => {
      const projects = tx.objectStore("projects");
      const homeless: RecordKey[] = [];
      for (const { key, value } of lost) {
        const stored = await projects.get(idOf(key));
        const { document, updatedAt = now() } = value as StoredProject;
        // The same merge comes again when the pass fails after this point, and must not push out older versions.
        const isKept = stored?.recovery?.some((version) => version.source && sameDocument(version.document, document));
        if (!stored) homeless.push(key);
        if (!stored || isKept) continue;
        const recovery = withVersion(stored.recovery, { savedAt: updatedAt, document, source: "sync" });
        await projects.put({ ...stored, recovery });
      }
      return homeless;
    }),
  );
}
