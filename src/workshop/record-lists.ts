/** The workshop's records as the screens show them. Reading them again costs what has changed, not all that there is. */
import { sameDocument } from "../core/model/same-document.ts";
import type { StockRecord, WorkshopRecords } from "../core/model/workshop-records.ts";
import { loadAll } from "../core/store/workshop-changes.ts";
import { STOCK_STORES, type StockStore, type WorkshopDb } from "../core/store/workshop-db.ts";

/** Ordered by their ids, like the stores. */
type Lists = { readonly [Name in StockStore]: readonly WorkshopRecords[Name][] };

/** The ids of the records that have changed in each store; without them anything may have. */
type Changes = ReadonlyMap<StockStore, ReadonlySet<number> | undefined>;

export const NO_RECORDS: Lists = { spools: [], quotes: [], prints: [], printers: [] };
export const EVERYTHING: Changes = new Map(STOCK_STORES.map((name) => [name, undefined]));

/** What is drawn of a record goes by its identity: one that hasn't changed stays the object that it was. */
export async function readChanged(db: WorkshopDb, lists: Lists, changes: Changes): Promise<Lists> {
  const read = await Promise.all(
    [...changes].map(async ([name, ids]) => [
      name,
      ids ? await withChanged(db, name, lists[name], ids) : keptSame(lists[name], await loadAll(db, name)),
    ]),
  );
  return { ...lists, ...Object.fromEntries(read) };
}

async function withChanged(db: WorkshopDb, name: StockStore, rows: readonly StockRecord[], ids: ReadonlySet<number>) {
  const read = await Promise.all([...ids].map((id) => db.get(name, id)));
  const others = rows.filter(({ id }) => !ids.has(id));
  return [...others, ...read.filter((row) => row !== undefined)].sort((a, b) => a.id - b.id);
}

function keptSame(before: readonly StockRecord[], read: readonly StockRecord[]): StockRecord[] {
  const known = new Map(before.map((row) => [row.id, row]));
  return read.map((row) => {
    const earlier = known.get(row.id);
    return earlier && sameDocument(earlier, row) ? earlier : row;
  });
}

/** What the keys of shared records, such as "s:quotes:7", say of the workshop. */
export function changesOf(keys: Iterable<string>): Changes {
  const changes = new Map<StockStore, Set<number>>();
  for (const key of keys) {
    const [kind, store, id] = key.split(":");
    const name = STOCK_STORES.find((each) => kind === "s" && each === store);
    if (name) changes.set(name, (changes.get(name) ?? new Set()).add(Number(id)));
  }
  return changes;
}
