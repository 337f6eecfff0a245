/** What sync carries of the two databases, as one flat set of records. Runs in the worker and in the page. */
import { sameDocument } from "../../core/model/same-document.ts";
import type { LibraryItem, ProjectDocument, RecoverySnapshot, StoredProject } from "../../core/model/types.ts";
import type { WorkshopRecords } from "../../core/model/workshop-records.ts";
import { abort, ON_DISK } from "../../core/store/local-db.ts";
import { libraryKey, libraryKeys, madeAt, openProjectsDb, transact } from "../../core/store/projects-db.ts";
import { openStock, STOCK_STORES, type StockStore } from "../../core/store/workshop-db.ts";
import type { RecordChange, RecordKey, Records } from "./merge.ts";
import { hashRecord } from "./record-hash.ts";
import { SYNCED_SETTINGS } from "./synced-settings.ts";

const MOST_VERSIONS = 8;

export async function readRecords(): Promise<Map<RecordKey, unknown>> {
  return new Map([...(await readProjects()), ...(await readStock())]);
}

/** Tells from which databases of this device the records come. */
export const readMadeAt = () => withDatabase(openProjectsDb(), madeAt);

/** Newer versions of the app may sync more than this one knows. What it cannot store it must not see at all. */
export function isKnown(key: RecordKey): boolean {
  const [kind, name] = key.split(":");
  if (kind === "s") return STOCK_STORES.includes(name as StockStore);
  return kind === "p" || kind === "l" || SYNCED_SETTINGS.has(key);
}

/**
 * Writes the changes and answers the keys that were written. With `seen`, a record that is no longer as it was seen is
 * left alone: somebody edited it while the answer of the server was on its way.
 */
export async function writeRecords(changes: readonly RecordChange[], seen?: Records): Promise<RecordKey[]> {
  const wasEdited: WasEdited = (key, stored) => seen !== undefined && hashRecord(stored) !== hashRecord(seen.get(key));
  const projects = changes.filter(({ key }) => key.startsWith("p:") || key.startsWith("l:"));
  const stock = changes.filter(({ key }) => key.startsWith("s:") && isKnown(key));
  return [
    ...(projects.length ? await writeProjects(projects, wasEdited) : []),
    ...(stock.length ? await writeStock(stock, wasEdited) : []),
  ];
}

/** Keeps the projects of other devices that gave way in a merge among the saved versions of the ones that stayed. */
export async function keepLosingVersions(losers: readonly RecordChange[]): Promise<void> {
  const lost = losers.filter(({ key, value }) => key.startsWith("p:") && (value as Partial<StoredProject>)?.document);
  if (!lost.length) return;
  await withDatabase(openProjectsDb(), (db) =>
    transact(db, ["projects"], "readwrite", async (tx) => {
      const projects = tx.objectStore("projects");
      for (const { key, value } of lost) {
        const stored = await projects.get(idOf(key));
        const { document, updatedAt = new Date().toISOString() } = value as StoredProject;
        // The same merge comes again when the pass fails after this point, and must not push out older versions.
        const isKept = stored?.recovery?.some((version) => version.source && sameDocument(version.document, document));
        if (!stored || isKept) continue;
        const recovery = withVersion(stored.recovery, { savedAt: updatedAt, document, source: "sync" });
        await projects.put({ ...stored, recovery });
      }
    }),
  );
}

type WasEdited = (key: RecordKey, stored: unknown) => boolean;

const idOf = (key: RecordKey): string => key.slice(2);

const withVersion = (versions: readonly RecoverySnapshot[] | undefined, version: RecoverySnapshot) =>
  [version, ...(versions ?? [])].slice(0, MOST_VERSIONS);

/** Saved versions, pictures and the count of changes belong to this device. */
function portable(record: Partial<StoredProject | LibraryItem> | undefined): unknown {
  if (!record) return undefined;
  const { recovery, revision, thumbnail, thumbnailVersion, ...shared } = record as Partial<StoredProject>;
  return shared;
}

const readProjects = () =>
  withDatabase(openProjectsDb(), async (db) => {
    const tx = db.transaction(["projects", "settings"]);
    const records: [RecordKey, unknown][] = [];
    // One by one: with their saved versions, all projects together may be more than a phone can hold.
    let project = await tx.objectStore("projects").openCursor();
    while (project) {
      records.push([`p:${project.value.id}`, portable(project.value)]);
      project = await project.continue();
    }
    const items = (await tx.objectStore("settings").getAll(libraryKeys())) as LibraryItem[];
    return [...records, ...items.map((item): [RecordKey, unknown] => [`l:${item.id}`, portable(item)])];
  });

const readStock = () =>
  withDatabase(openStock(), async (db) => {
    const tx = db.transaction(STOCK_STORES);
    const stores = await Promise.all(STOCK_STORES.map((name) => tx.objectStore(name).getAll()));
    return stores.flatMap((rows, index) =>
      rows.map((row): [RecordKey, unknown] => [`s:${STOCK_STORES[index]}:${row.id}`, row]),
    );
  });

const writeProjects = (changes: readonly RecordChange[], wasEdited: WasEdited) =>
  withDatabase(openProjectsDb(), (db) =>
    transact(db, ["projects", "settings"], "readwrite", async (tx) => {
      const projects = tx.objectStore("projects");
      const settings = tx.objectStore("settings");
      const written: RecordKey[] = [];
      for (const { key, value } of changes) {
        const id = idOf(key);
        if (key.startsWith("l:")) {
          const stored = (await settings.get(libraryKey(id))) as LibraryItem | undefined;
          if (wasEdited(key, portable(stored))) continue;
          if (value === undefined) await settings.delete(libraryKey(id));
          else await settings.put({ ...(value as LibraryItem), thumbnail: null, thumbnailVersion: 0 }, libraryKey(id));
        } else {
          const stored = await projects.get(id);
          if (wasEdited(key, portable(stored))) continue;
          if (value === undefined) await projects.delete(id);
          else await projects.put(received(id, value as StoredProject, stored));
        }
        written.push(key);
      }
      return written;
    }),
  );

/** Another device's project as it is stored here. What it replaces becomes a saved version. */
function received(id: string, project: StoredProject, stored: StoredProject | undefined): StoredProject {
  const replaced = stored && { savedAt: stored.updatedAt, document: stored.document as ProjectDocument };
  const isNew = replaced && !sameDocument(replaced.document, project.document);
  return {
    ...project,
    id,
    revision: (stored?.revision ?? 0) + 1,
    recovery: isNew ? withVersion(stored.recovery, replaced) : (stored?.recovery ?? []),
    thumbnail: null,
    thumbnailVersion: 0,
  };
}

const writeStock = (changes: readonly RecordChange[], wasEdited: WasEdited) =>
  withDatabase(openStock(), async (db) => {
    const tx = db.transaction(STOCK_STORES, "readwrite", ON_DISK);
    const written: RecordKey[] = [];
    async function write() {
      for (const { key, value } of changes) {
        const [, name, id] = key.split(":");
        const store = tx.objectStore(name as StockStore);
        if (wasEdited(key, await store.get(Number(id)))) continue;
        if (value === undefined) await store.delete(Number(id));
        else await store.put(value as WorkshopRecords[StockStore]);
        written.push(key);
      }
    }
    try {
      await Promise.all([write(), tx.done]);
    } catch (cause) {
      abort(tx);
      await tx.done.catch(() => {});
      throw new Error("Zápis synchronizace selhal.", { cause });
    }
    return written;
  });

async function withDatabase<Db extends { close(): void }, Result>(
  opening: Promise<Db>,
  use: (db: Db) => Promise<Result>,
): Promise<Result> {
  const db = await opening;
  try {
    return await use(db);
  } finally {
    db.close();
  }
}
