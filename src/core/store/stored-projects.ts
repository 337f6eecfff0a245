/** The operations on the database, as the worker runs them. */

import { cloneDocument } from "../model/clone-document.ts";
import { withChanges } from "../model/document-changes.ts";
import { cleanSettings } from "../model/preferences.ts";
import { validDocument } from "../model/project-document.ts";
import { Refusal } from "../model/refusal.ts";
import { sameDocument } from "../model/same-document.ts";
import type { ListedProject, ListedVersion, ProjectDocument, ProjectRecord, StoredProject } from "../model/types.ts";
import { changeCard, pictureOn, readCard } from "./cards.ts";
import { isCommon } from "./common-records.ts";
import { takeOverFirstModel } from "./first-model.ts";
import { libraryOperations } from "./library.ts";
import { allCards, projectLister, readAnew, settle } from "./project-list.ts";
import { putProject, removeProject, settledCard } from "./project-records.ts";
import type { NewProject, ProjectPatch, ProjectRepository } from "./projects.ts";
import { BOTH, now, type ProjectsDb, type Reading, transact } from "./projects-db.ts";
import { cleanName, uniqueRootName } from "./root-names.ts";
import { listVersions, readVersion } from "./saved-versions.ts";
import { findRoom } from "./upkeep.ts";

const STALE = "Projekt byl změněn v jiné kartě. Stáhni své změny jako zálohu a znovu jej otevři.";

const OPENED = "openProject";

export const createRepository = (db: ProjectsDb): ProjectRepository => ({
  ...projectOperations(db),
  ...libraryOperations(db),

  cacheThumbnail: (shown, thumbnail, thumbnailVersion) =>
    "savedAt" in shown
      ? changeCard(db, "library", shown.id, (card) =>
          card.savedAt === shown.savedAt ? { ...card, thumbnail, thumbnailVersion } : undefined,
        )
      : changeCard(db, "projects", shown.id, (card) =>
          card.revision === shown.revision ? { ...card, thumbnail, thumbnailVersion } : undefined,
        ),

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

  opened: () => db.get("settings", OPENED) as Promise<string | undefined>,
  async keepOpened(id) {
    await (id ? db.put("settings", id, OPENED) : db.delete("settings", OPENED));
  },

  migrate: (firstModel) => takeOverFirstModel(db, firstModel),
});

const projectOperations = (db: ProjectsDb) => ({
  list: projectLister(db),

  async get(id: string): Promise<ProjectRecord | undefined> {
    const [stored, card] = await transact(db, BOTH, "readonly", (tx) =>
      Promise.all([storedProject(tx, id), readCard(tx, "projects", id)]),
    );
    if (!stored) return undefined;
    const { recovery, ...project } = stored;
    if (card?.revision === stored.revision) return { ...project, ...pictureOn(card) };
    // Its card follows; a full disk must not keep the project closed.
    await settle(db, id).catch(() => {});
    return project;
  },

  card: (id: string) => readAnew(db, id),

  savedVersions: (id: string) =>
    transact(db, BOTH, "readonly", async (tx) => {
      const stored = await storedProject(tx, id);
      return stored ? listVersions(tx, stored) : [];
    }),

  savedVersion: (id: string, version: ListedVersion) =>
    transact(db, BOTH, "readonly", async (tx) => {
      const stored = await storedProject(tx, id);
      const document = stored && (await readVersion(tx, stored, version));
      return validDocument(document) ? document : undefined;
    }),

  async create({
    id = crypto.randomUUID(),
    name,
    parentId,
    document = EMPTY,
    thumbnail = null,
    thumbnailVersion = 0,
  }: NewProject) {
    if (!validDocument(document)) throw new Refusal("Neplatný model.");
    await findRoom(db);
    return transact(db, BOTH, "readwrite", async (tx) => {
      const made = await storedProject(tx, id);
      if (made) return settledCard(tx, made);
      const createdAt = now();
      return putProject(tx, {
        id,
        name: parentId ? cleanName(name) : uniqueRootName(name, rootNames(await allCards(tx))),
        parentId: parentId || null,
        createdAt,
        updatedAt: createdAt,
        revision: 1,
        document: cloneDocument(document),
        thumbnail,
        thumbnailVersion,
      });
    });
  },

  async save(id: string, revision: number, { document: changes, ...patch }: ProjectPatch) {
    await findRoom(db);
    return transact(db, BOTH, "readwrite", async (tx) => {
      const stored = await storedProject(tx, id);
      if (stored?.revision !== revision) throw new Refusal(STALE, { reason: "stale" });
      const { recovery = [], ...before } = stored;
      const card = await settledCard(tx, stored);
      const record = { ...before, ...pictureOn(card), ...patch, id, revision: revision + 1, updatedAt: now() };
      if (patch.name !== undefined && !stored.parentId) {
        const others = (await allCards(tx)).filter((other) => other.id !== id);
        record.name = uniqueRootName(cleanName(patch.name, stored.name), rootNames(others));
      }
      if (changes === undefined) return putProject(tx, record);

      const document = withChanges(changes, stored.document);
      if (!validDocument(document)) throw new Refusal("Model obsahuje neplatné údaje.");
      if (sameDocument(document, stored.document)) return putProject(tx, record);
      record.document = document;
      record.thumbnailVersion = 0;
      if (!document.bodies.length) record.thumbnail = null;
      const mark = (await isCommon(tx, `p:${id}`, card.hash)) && { isAgreed: true, hash: card.hash };
      return putProject(tx, record, [{ savedAt: stored.updatedAt, document: stored.document, ...mark }]);
    });
  },

  remove: (id: string) =>
    transact(db, BOTH, "readwrite", async (tx) => {
      const family = (await allCards(tx)).filter((card) => card.id === id || card.parentId === id);
      for (const card of family) await removeProject(tx, card.id);
    }),
});

const EMPTY: ProjectDocument = { bodies: [], photoDraft: null };

const storedProject = (tx: Reading, id: string): Promise<StoredProject | undefined> =>
  tx.objectStore("projects").get(id);

const rootNames = (cards: readonly ListedProject[]) =>
  cards.filter(({ parentId }) => !parentId).map(({ name }) => name);
