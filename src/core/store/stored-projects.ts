/** The operations on the database, as the worker runs them. */
import { cloneDocument } from "../model/clone-document.ts";
import { cleanSettings } from "../model/preferences.ts";
import { validDocument } from "../model/project-document.ts";
import { Refusal } from "../model/refusal.ts";
import type { ListedProject, ProjectDocument, ProjectRecord, StoredProject } from "../model/types.ts";
import { rootNames, subProjects } from "./families.ts";
import { takeOverFirstModel } from "./first-model.ts";
import { cacheItemThumbnail, libraryOperations } from "./library.ts";
import type { NewProject, ProjectPatch, ProjectRepository, Thumbnail } from "./projects.ts";
import { listed, newestFirst, now, type ProjectsDb, transact } from "./projects-db.ts";
import { versionsAfter } from "./recovery.ts";
import { cleanName, uniqueRootName } from "./root-names.ts";

const STALE = "Projekt byl změněn v jiné kartě. Stáhni své změny jako zálohu a znovu jej otevři.";

export const createRepository = (db: ProjectsDb): ProjectRepository => ({
  ...projectOperations(db),
  ...libraryOperations(db),

  cacheThumbnail: (state, thumbnail, thumbnailVersion) =>
    "savedAt" in state
      ? cacheItemThumbnail(db, state, { thumbnail, thumbnailVersion })
      : cacheProjectThumbnail(db, state, { thumbnail, thumbnailVersion }),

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

  migrate: (firstModel) => takeOverFirstModel(db, firstModel),
});

const projectOperations = (db: ProjectsDb) => ({
  async list() {
    const records = await transact(db, ["projects"], "readonly", (tx) => tx.objectStore("projects").getAll());
    return newestFirst(records.map(listedProject), "updatedAt");
  },

  async get(id: string) {
    const stored = await storedProject(db, id);
    return stored && withoutVersions(stored);
  },

  savedVersions: async (id: string) => (await storedProject(db, id))?.recovery ?? [],

  async create({ name, parentId, document = EMPTY, thumbnail = null, thumbnailVersion = 0 }: NewProject) {
    if (!validDocument(document)) throw new Refusal("Neplatný model.");
    return transact(db, ["projects"], "readwrite", async (tx) => {
      const projects = tx.objectStore("projects");
      const createdAt = now();
      const record: StoredProject = {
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
      return listedProject(record);
    });
  },

  save: (id: string, revision: number, patch: ProjectPatch) =>
    transact(db, ["projects"], "readwrite", async (tx) => {
      const projects = tx.objectStore("projects");
      const stored = await projects.get(id);
      if (stored?.revision !== revision) throw new Refusal(STALE);
      const record = changedRecord(stored, patch);
      if (patch.name !== undefined && !stored.parentId) {
        record.name = uniqueRootName(cleanName(patch.name, stored.name), await rootNames(projects, id));
      }
      await projects.put(record);
      return listedProject(record);
    }),

  remove: (id: string) =>
    transact(db, ["projects"], "readwrite", async (tx) => {
      const projects = tx.objectStore("projects");
      const family = [id, ...(await subProjects(projects, id))];
      await Promise.all(family.map((key) => projects.delete(key)));
    }),
});

const storedProject = (db: ProjectsDb, id: string) =>
  transact(db, ["projects"], "readonly", (tx) => tx.objectStore("projects").get(id));

const withoutVersions = ({ recovery, ...project }: StoredProject): ProjectRecord => project;
const listedProject = (stored: StoredProject): ListedProject => listed(withoutVersions(stored));

const EMPTY: ProjectDocument = { bodies: [], photoDraft: null };

/** The record after a save: a replaced document stays as the newest saved version. */
function changedRecord(stored: StoredProject, patch: ProjectPatch): StoredProject {
  const { document } = patch;
  if (document !== undefined && !validDocument(document)) throw new Refusal("Model obsahuje neplatné údaje.");
  const record: StoredProject = {
    ...stored,
    ...patch,
    id: stored.id,
    revision: stored.revision + 1,
    updatedAt: now(),
    recovery: document ? versionsAfter(stored, document) : stored.recovery,
  };
  if (document === undefined || record.recovery === stored.recovery) return record;
  record.thumbnailVersion = 0;
  if (!document.bodies.length) record.thumbnail = null;
  return record;
}

const cacheProjectThumbnail = (db: ProjectsDb, state: Pick<ProjectRecord, "id" | "revision">, picture: Thumbnail) =>
  transact(db, ["projects"], "readwrite", async (tx) => {
    const projects = tx.objectStore("projects");
    const stored = await projects.get(state.id);
    if (stored?.revision !== state.revision) return false;
    await projects.put({ ...stored, ...picture });
    return true;
  });
