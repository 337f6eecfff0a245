import "fake-indexeddb/auto";
import { expect, test } from "vitest";
import { openStock } from "../core/store/workshop-db.ts";
import { changesOf, EVERYTHING, NO_RECORDS, readChanged } from "./record-lists.ts";

const spool = (id: number, left = 500) => ({ id, label: "PLA", material: "PLA", net: 1000, left, priceCents: 1 });

test("only what has changed is read, and what hasn't stays the same object", async () => {
  const db = await openStock();
  for (const id of [1, 2, 4]) await db.put("spools", spool(id));
  const before = await readChanged(db, NO_RECORDS, EVERYTHING);
  expect(before.spools.map(({ id }) => id)).toEqual([1, 2, 4]);

  await db.put("spools", spool(1, 7));
  await db.put("spools", spool(2, 8));
  await db.put("spools", spool(3));
  await db.delete("spools", 4);
  const told = await readChanged(db, before, changesOf(["s:spools:2", "s:spools:3", "s:spools:4", "p:a", "x:profile"]));
  expect(told.spools.map(({ id, left }) => [id, left])).toEqual([
    [1, 500],
    [2, 8],
    [3, 500],
  ]);
  expect(told.quotes).toBe(before.quotes);

  const after = await readChanged(db, told, EVERYTHING);
  expect(after.spools.map((row, i) => row === told.spools[i])).toEqual([false, true, true]);
  db.close();
});
