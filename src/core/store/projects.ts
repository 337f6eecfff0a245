/** Everything a person models on this device. Each operation is one transaction and answers only after its commit. */
import { cloneDocument } from "../model/clone-document.ts";
import { cleanSettings, type Preferences } from "../model/preferences.ts";
import { validDocument } from "../model/project-document.ts";
import { sameDocument } from "../model/same-document.ts";
import type { Bodies, LibraryItem, ProjectDocument, ProjectRecord, RecoverySnapshot } from "../model/types.ts";
import { rootNames, subProjects } from "./families.ts";
import { takeOverFirstModel } from "./first-model.ts";
import { cacheItemThumbnail, libraryOperations } from "./library.ts";
import { newestFirst, now, openProjectsDb, type ProjectsDb, transact } from "./projects-db.ts";
import { cleanName, uniqueRootName } from "./root-names.ts";

export type NewProject = Partial<
  Pick<ProjectRecord, "name" | "parentId" | "document" | "thumbnail" | "thumbnailVersion">
>;
export type ProjectPatch = Partial<Omit<ProjectRecord, "id" | "revision" | "updatedAt" | "recovery">>;

export type Thumbnail = Pick<ProjectRecord, "thumbnail" | "thumbnailVersion">;

export interface ProjectRepository {
  /** Roots and sub-projects together, the last changed first. */
  list(): Promise<ProjectRecord[]>;
  get(id: string): Promise<ProjectRecord | undefined>;
  create(project: NewProject): Promise<ProjectRecord>;
  /** Refuses when the project was changed since the caller read it at `revision`. */
  save(id: string, revision: number, patch: ProjectPatch): Promise<ProjectRecord>;
  /** Keeps a picture of the entry as it was listed; false when the entry has changed since. */
  cacheThumbnail(
    entry: ProjectRecord | LibraryItem,
    thumbnail: string | null,
    thumbnailVersion: number,
  ): Promise<boolean>;
  /** Removes a project with its sub-projects. */
  remove(id: string): Promise<void>;
  listLibrary(): Promise<LibraryItem[]>;
  saveToLibrary(projectId: string): Promise<void>;
  storeLibraryParts(parts: { name: string; tags: readonly string[]; bodies: Bodies }): Promise<void>;
  editLibraryItem(id: string, name: string, tags: readonly string[]): Promise<void>;
  getLibraryItem(id: string): Promise<LibraryItem | undefined>;
  removeFromLibrary(id: string): Promise<void>;
  settings(): Promise<Preferences>;
  saveSettings(preferences: unknown): Promise<Preferences>;
  /** Takes over, once, the model that the first version of the app kept; true when there was one. */
  migrate(): Promise<boolean>;
}

const STALE = "Projekt byl změněn v jiné kartě. Stáhni své změny jako zálohu a znovu jej otevři.";
const MOST_VERSIONS = 8;

export async function openRepository(): Promise<ProjectRepository> {
  const db = await openProjectsDb();
  return {
    ...projectOperations(db),
    ...libraryOperations(db),

    cacheThumbnail: (entry, thumbnail, thumbnailVersion) =>
      "savedAt" in entry
        ? cacheItemThumbnail(db, entry, { thumbnail, thumbnailVersion })
        : cacheProjectThumbnail(db, entry, { thumbnail, thumbnailVersion }),

    settings: () =>
      transact(db, ["settings"], "readonly", async (tx) =>
        cleanSettings(await tx.objectStore("settings").get("preferences")),
      ),

    saveSettings: (preferences) =>
      transact(db, ["settings"], "readwrite", async (tx) => {
        const clean = cleanSettings(preferences);
        await tx.objectStore("settings").put(clean, "preferences");
        return clean;
      }),

    migrate: () => takeOverFirstModel(db),
  };
}

const projectOperations = (db: ProjectsDb) => ({
  async list() {
    const records = await transact(db, ["projects"], "readonly", (tx) => tx.objectStore("projects").getAll());
    return newestFirst(records, "updatedAt");
  },

  get: (id: string) => transact(db, ["projects"], "readonly", (tx) => tx.objectStore("projects").get(id)),

  async create({ name, parentId, document = EMPTY, thumbnail = null, thumbnailVersion = 0 }: NewProject) {
    if (!validDocument(document)) throw new Error("Neplatný model.");
    return transact(db, ["projects"], "readwrite", async (tx) => {
      const projects = tx.objectStore("projects");
      const createdAt = now();
      const record: ProjectRecord = {
        id: crypto.randomUUID(),
        name: parentId ? cleanName(name) : uniqueRootName(name, await rootNames(projects)),
        parentId: parentId || null,
        createdAt,
        updatedAt: createdAt,
        revision: 1,
        document: cloneDocument(document),
        thumbnail,
        thumbnailVersion,
        recovery: [],
      };
      await projects.add(record);
      return record;
    });
  },

  save: (id: string, revision: number, patch: ProjectPatch) =>
    transact(db, ["projects"], "readwrite", async (tx) => {
      const projects = tx.objectStore("projects");
      const stored = await projects.get(id);
      if (stored?.revision !== revision) throw new Error(STALE);
      const record = changedRecord(stored, patch);
      if (patch.name !== undefined && !stored.parentId) {
        record.name = uniqueRootName(cleanName(patch.name, stored.name), await rootNames(projects, id));
      }
      await projects.put(record);
      return record;
    }),

  remove: (id: string) =>
    transact(db, ["projects"], "readwrite", async (tx) => {
      const projects = tx.objectStore("projects");
      const family = [id, ...(await subProjects(projects, id))];
      await Promise.all(family.map((key) => projects.delete(key)));
    }),
});

const EMPTY: ProjectDocument = { bodies: [], photoDraft: null };

/** The record after a save: a replaced document stays as the newest saved version. */
function changedRecord(stored: ProjectRecord, patch: ProjectPatch): ProjectRecord {
  const { document } = patch;
  if (document !== undefined && !validDocument(document)) throw new Error("Model obsahuje neplatné údaje.");
  const record: ProjectRecord = {
    ...stored,
    ...patch,
    id: stored.id,
    revision: stored.revision + 1,
    updatedAt: now(),
    recovery: stored.recovery,
  };
  if (document === undefined || sameDocument(document, stored.document)) return record;
  const replaced: RecoverySnapshot = { savedAt: stored.updatedAt, document: stored.document };
  record.recovery = [replaced, ...stored.recovery].slice(0, MOST_VERSIONS);
  record.thumbnailVersion = 0;
  if (!document.bodies.length) record.thumbnail = null;
  return record;
}

const cacheProjectThumbnail = (db: ProjectsDb, listed: ProjectRecord, picture: Thumbnail) =>
  transact(db, ["projects"], "readwrite", async (tx) => {
    const projects = tx.objectStore("projects");
    const stored = await projects.get(listed.id);
    if (stored?.revision !== listed.revision) return false;
    await projects.put({ ...stored, ...picture });
    return true;
  });
