/** The projects and the parts library as other devices know them. */
import { hashRecord } from "../model/record-hash.ts";
import { sameDocument } from "../model/same-document.ts";
import {
  type MergeView,
  type RecordChange,
  type RecordKey,
  type RecordStamp,
  recordTime,
  stampOf,
  wasEdited,
} from "../model/shared-records.ts";
import type { LibraryItem, ProjectRecord, StoredProject } from "../model/types.ts";
import { changeCard, putCard, readCard, readCards } from "./cards.ts";
import { firstCard, itemOf, putItem, removeItem } from "./library.ts";
import { withDatabase } from "./local-db.ts";
import { settle } from "./project-list.ts";
import { isCardOf, putProject, removeProject, settledCard } from "./project-records.ts";
import {
  BOTH,
  libraryKey,
  now,
  openProjectsDb,
  type ProjectsDb,
  rangeUnder,
  transact,
  type Writing,
} from "./projects-db.ts";
import { addVersions, findVersion, takeUnsent } from "./saved-versions.ts";
import { upkeep } from "./upkeep.ts";

const idOf = (key: RecordKey): string => key.slice(2);

/** Saved versions, pictures and the count of changes belong to this device. */
export function portable(record: Partial<StoredProject | LibraryItem> | undefined): unknown {
  if (!record) return undefined;
  const { recovery, revision, thumbnail, thumbnailVersion, ...shared } = record as Partial<StoredProject>;
  return shared;
}

export const findProjects = (keys: readonly RecordKey[]) => withDatabase(openProjectsDb(), (db) => findIn(db, keys));

async function allKeys(db: ProjectsDb): Promise<RecordKey[]> {
  const [projects, items] = await Promise.all([
    db.getAllKeys("projects"),
    db.getAllKeys("settings", rangeUnder("library")),
  ]);
  return [...projects.map((id) => `p:${id}`), ...items.map((key) => `l:${key[1]}`)];
}

/** One by one, each in a transaction of its own: nobody who saves waits for all of them. */
async function findIn(db: ProjectsDb, keys: readonly RecordKey[]): Promise<[RecordKey, unknown][]> {
  const found: [RecordKey, unknown][] = [];
  for (const key of keys) found.push([key, portable(await storedIn(db, key))]);
  return found;
}

const storedIn = async (db: ProjectsDb, key: RecordKey) =>
  (key.startsWith("l:") ? await db.get("settings", libraryKey(idOf(key))) : await db.get("projects", idOf(key))) as
    | StoredProject
    | LibraryItem
    | undefined;

/** Whether the cards have been compared with the records since the start. */
let isChecked = false;

/** The cards remember the hashes, so that a record is read only once after each change. */
export const readProjectStamps = () =>
  withDatabase(openProjectsDb(), async (db) => {
    // A window with an earlier version of the app may have written records without their cards.
    if (!isChecked && (await mayHaveEarlierWindows(db))) {
      for (const id of await db.getAllKeys("projects")) {
        if (!(await isSettled(db, id))) await settle(db, id).catch(() => {});
      }
    }
    isChecked = true;
    const keys = await allKeys(db);
    const idsOf = (kind: string) => keys.filter((key) => key.startsWith(kind)).map(idOf);
    const [projects, items] = await transact(db, BOTH, "readonly", (tx) =>
      Promise.all([readCards(tx, "projects", idsOf("p:")), readCards(tx, "library", idsOf("l:"))]),
    );
    // The library would make them when it is opened, and the person would wait.
    for (const id of items.missing) await firstCard(db, id);
    const known = new Map<RecordKey, RecordStamp>();
    for (const card of projects.cards)
      if (card.hash) known.set(`p:${card.id}`, { hash: card.hash, time: recordTime(card) });
    for (const card of items.cards)
      if (card.hash) known.set(`l:${card.id}`, { hash: card.hash, time: recordTime(card) });

    const stamps: [RecordKey, RecordStamp][] = [];
    for (const key of keys) {
      const stamp = known.get(key) ?? (await stampIn(db, key));
      if (stamp) stamps.push([key, stamp]);
    }
    return stamps;
  });

/** Whether the card is that of the record; whoever saves meanwhile doesn't wait. */
const isSettled = (db: ProjectsDb, id: string) =>
  transact(db, BOTH, "readonly", async (tx) => {
    const [stored, card] = await Promise.all([tx.objectStore("projects").get(id), readCard(tx, "projects", id)]);
    return !stored || (isCardOf(stored, card) && !stored.recovery?.length);
  });

async function stampIn(db: ProjectsDb, key: RecordKey): Promise<RecordStamp | undefined> {
  const stored = await storedIn(db, key);
  if (!stored) return undefined;
  const stamp = stampOf(portable(stored));
  const { hash } = stamp;
  // Without room on the disk it is computed again next time.
  if ("revision" in stored) {
    await changeCard(db, "projects", stored.id, (card) =>
      card.revision === stored.revision && card.updatedAt === stored.updatedAt ? { ...card, hash } : undefined,
    ).catch(() => {});
  } else {
    const { savedAt, updatedAt } = stored as LibraryItem;
    await changeCard(db, "library", stored.id, (card) =>
      card.savedAt === savedAt && card.updatedAt === updatedAt ? { ...card, hash } : undefined,
    ).catch(() => {});
  }
  return stamp;
}

const CARDS_SINCE = "cardsSince";
const EARLIER_WINDOWS_MS = 30 * 24 * 3_600_000;

/** A window can stay open for weeks after the app has been renewed. */
async function mayHaveEarlierWindows(db: ProjectsDb): Promise<boolean> {
  const since = (await db.get("settings", CARDS_SINCE)) as number | undefined;
  if (since === undefined) {
    await upkeep(db, (tx) => tx.objectStore("settings").put(Date.now(), CARDS_SINCE)).catch(() => {});
  }
  return since === undefined || Date.now() - since < EARLIER_WINDOWS_MS;
}

export const writeProjects = (changes: readonly RecordChange[], merged: MergeView | undefined) =>
  withDatabase(openProjectsDb(), (db) =>
    transact(db, BOTH, "readwrite", async (tx) => {
      const written: RecordKey[] = [];
      for (const { key, value } of changes) {
        const id = idOf(key);
        const isItem = key.startsWith("l:");
        const stored = isItem ? await itemOf(tx, id) : await tx.objectStore("projects").get(id);
        if (wasEdited(key, portable(stored), merged)) {
          // Maybe by an earlier version of the app, which left its card as it was.
          if (stored) await (isItem ? putItem(tx, stored as LibraryItem) : settledCard(tx, stored as StoredProject));
          continue;
        }
        if (isItem) {
          await (value === undefined ? removeItem(tx, id) : putItem(tx, { ...(value as LibraryItem), ...NO_PICTURE }));
        } else if (value !== undefined) {
          await receive(tx, id, value as ProjectRecord, stored as StoredProject | undefined, merged?.unsent.has(key));
        } else if (merged && stored && (await outlivesDeletion(tx, stored as StoredProject))) {
          continue;
        } else await removeProject(tx, id);
        written.push(key);
      }
      return written;
    }),
  );

const NO_PICTURE = { thumbnail: null, thumbnailVersion: 0 };

/**
 * Another device has deleted a project without knowing of an edit that only this one has, as a saved version. From now on
 * the project counts as edited, so that the next merge lets it live; whoever deletes it after that means it.
 */
async function outlivesDeletion(tx: Writing, stored: StoredProject): Promise<boolean> {
  await settledCard(tx, stored);
  if (!(await takeUnsent(tx, stored.id))) return false;
  await putProject(tx, { ...stored, updatedAt: now() });
  return true;
}

/** Stores another device's project. What it replaces becomes a saved version. */
async function receive(
  tx: Writing,
  id: string,
  project: ProjectRecord,
  stored: StoredProject | undefined,
  isUnsent = false,
) {
  if (stored) await settledCard(tx, stored);
  const isNew = stored && !sameDocument(stored.document, project.document);
  const mark = isUnsent ? { unsent: true as const } : {};
  const replaced = isNew ? [{ savedAt: stored.updatedAt, document: stored.document, ...mark }] : [];
  const card = await putProject(tx, { ...project, id, revision: (stored?.revision ?? 0) + 1, ...NO_PICTURE }, replaced);
  // Whoever edits it before the next pass replaces what is in common.
  const hash = project.id === id && hashRecord(project);
  if (hash) await putCard(tx, "projects", { ...card, hash });
}

/** The models with these hashes that are among the saved versions of their projects. */
export const findModels = (hashes: ReadonlyMap<RecordKey, string>): Promise<Map<RecordKey, unknown>> =>
  withDatabase(openProjectsDb(), async (db) => {
    const found = new Map<RecordKey, unknown>();
    for (const [key, hash] of hashes) {
      const model = await transact(db, BOTH, "readonly", async (tx) => {
        const stored = await tx.objectStore("projects").get(idOf(key));
        return stored && findVersion(tx, stored, hash);
      });
      if (model) found.set(key, model);
    }
    return found;
  });

/**
 * Keeps the projects of other devices that gave way in a merge among the saved versions of the ones that stayed. Returns
 * those for which there is no project any more.
 */
export async function keepLosingVersions(losers: readonly RecordChange[]): Promise<RecordKey[]> {
  const lost = losers.filter(({ key, value }) => key.startsWith("p:") && (value as Partial<StoredProject>)?.document);
  if (!lost.length) return [];
  return withDatabase(openProjectsDb(), (db) =>
    transact(db, BOTH, "readwrite", async (tx) => {
      const homeless: RecordKey[] = [];
      for (const { key, value } of lost) {
        const stored = await tx.objectStore("projects").get(idOf(key));
        if (!stored) {
          homeless.push(key);
          continue;
        }
        await settledCard(tx, stored);
        const { document, updatedAt = now() } = value as ProjectRecord;
        await addVersions(tx, stored.id, [{ savedAt: updatedAt, document, source: "sync" }]);
      }
      return homeless;
    }),
  );
}
