/*
 * Runs the stock's transactions against an in-memory IndexedDB: the stamping of ids and times,
 * writing all or nothing, refusal on a full disk and the upgrade of an older database. Each test
 * opens its own connection and closes it, but the database outlives the test, so the hook after
 * each one empties `spools` and resets the shared event spy. The last test deletes the database,
 * which has to wait for open connections to it.
 */
import "fake-indexeddb/auto";
import { openDB } from "idb";
import { afterEach, expect, test, vi } from "vitest";
import { Refusal } from "../model/refusal.ts";
import type { NewRecord, PrinterRecord, SpoolRecord } from "../model/workshop-records.ts";
import { changeStores, loadAll } from "./workshop-changes.ts";
import { openStock } from "./workshop-db.ts";

const PLA: NewRecord<SpoolRecord> = { label: "PLA", material: "PLA", net: 1000, left: 1000, priceCents: 0 };

// Node has no page; only the events matter here.
const announced = vi.fn();
vi.stubGlobal("window", { dispatchEvent: announced });

afterEach(async () => {
  const db = await openStock();
  await db.clear("spools");
  db.close();
  announced.mockClear();
});

test("records get increasing ids and the time of their change, in one announced transaction", async () => {
  const db = await openStock();
  const ids = await changeStores(db, ["spools"], ({ spools }) => Promise.all([1, 2, 3].map(() => spools.add(PLA))));
  // A duplicate would shorten the right side and a step backwards would reorder it, so one
  // comparison checks both.
  expect(ids).toEqual([...new Set(ids)].sort((a, b) => a - b));
  expect(announced).toHaveBeenCalledTimes(1);

  // Id 0 counts as given, as only a missing id is replaced, while the `_mod` of 1 gives way to the
  // current time.
  await changeStores(db, ["spools"], ({ spools }) => spools.put({ ...PLA, id: 0, _mod: 1 }));
  const stored = await loadAll(db, "spools");
  expect(stored.map(({ id }) => id)).toEqual([0, ...ids]);
  expect(stored[0]?._mod).toBeGreaterThan(1);
  db.close();
});

test("a change that is refused halfway leaves every store as it was", async () => {
  const db = await openStock();
  const refused = changeStores(db, ["spools", "prints"], async ({ spools }) => {
    await spools.add(PLA);
    throw new Refusal("Cívka už není ve skladu.");
  });
  await expect(refused).rejects.toThrow("Cívka už není ve skladu.");

  const [id = 0] = await changeStores(db, ["spools"], ({ spools }) => Promise.all([spools.add(PLA)]));
  announced.mockClear();
  // The second add repeats a stored id and fails, which takes the first one back too: one record
  // remains, not two.
  const twice = changeStores(db, ["spools"], ({ spools }) =>
    Promise.all([spools.add(PLA), spools.add({ ...PLA, id })]),
  );
  await expect(twice).rejects.toThrow("Změnu ve skladu se nepodařilo uložit. Zkontroluj volné místo v zařízení.");
  expect(await loadAll(db, "spools")).toHaveLength(1);
  expect(announced).not.toHaveBeenCalled();
  db.close();
});

test("on a full disk the stock isn't written: a browser may answer a small write by clearing everything", async () => {
  const db = await openStock();
  // The last trial of the disk is long ago.
  const now = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 3_600_000);
  // Only `put` fails while the change uses `add`, so the refusal has to come from the check for
  // room before the transaction.
  const put = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
    throw new DOMException("Full", "QuotaExceededError");
  });
  await expect(changeStores(db, ["spools"], ({ spools }) => spools.add(PLA))).rejects.toThrow("Zkontroluj volné místo");
  put.mockRestore();
  now.mockRestore();
  expect(await loadAll(db, "spools")).toEqual([]);
  db.close();
});

test("an older database gets the stores that it lacks and keeps its records", async () => {
  // Needs no await: requests for one database run in order, so the opening below waits. Without
  // the deletion, asking for version 1 of a version 3 database would fail.
  indexedDB.deleteDatabase("trelmo-filament");
  const old = await openDB("trelmo-filament", 1, {
    upgrade: (db) => void db.createObjectStore("printers", { keyPath: "id", autoIncrement: true }),
  });
  await old.add("printers", { name: "Stará" });
  old.close();

  const db = await openStock();
  expect(await loadAll(db, "printers")).toEqual([{ id: 1, name: "Stará" } satisfies Partial<PrinterRecord>]);
  expect(await loadAll(db, "spools")).toEqual([]);
  db.close();
});
