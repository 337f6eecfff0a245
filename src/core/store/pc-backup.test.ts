import "fake-indexeddb/auto";
import { afterEach, expect, test, vi } from "vitest";
import { collectLocal } from "../../../tests/local-records.ts";
import { applyLocal } from "./account-records.ts";
import { fullBackup } from "./full-backup-file.ts";
import { createPcBackup } from "./pc-backup.ts";

afterEach(() => {
  vi.useRealTimers();
});

const MINUTE = 60_000;

test("a backup waits for quiet, and for half an hour after the last accepted one", async () => {
  vi.useFakeTimers({ now: 10 ** 12 });
  const send = vi.fn(async () => true);
  const backup = createPcBackup(send);

  backup.schedule();
  await vi.advanceTimersByTimeAsync(2 * MINUTE);
  backup.schedule();
  await vi.advanceTimersByTimeAsync(2 * MINUTE);
  expect(send).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(send).toHaveBeenCalledOnce();

  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  send.mockResolvedValueOnce(false);
  backup.schedule();
  await vi.advanceTimersByTimeAsync(19 * MINUTE);
  expect(send).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(send).toHaveBeenCalledTimes(2);

  backup.schedule(0);
  await vi.advanceTimersByTimeAsync(0);
  expect(send).toHaveBeenCalledTimes(3);
});

test("who works on without a pause gets a backup every half hour", async () => {
  vi.useFakeTimers();
  const send = vi.fn(async () => true);
  const backup = createPcBackup(send);
  for (let minute = 0; minute < 95; minute++) {
    backup.schedule();
    await vi.advanceTimersByTimeAsync(MINUTE);
  }
  expect(send).toHaveBeenCalledTimes(3);
});

test("a backup holds the records as they are shared, the settings among them", async () => {
  const item = { id: "i", name: 'Šroub "M3"', tags: [], document: { bodies: [] }, savedAt: "2030-01-01T00:00:00.000Z" };
  await applyLocal([
    { key: "l:i", value: item },
    { key: "s:spools:42", value: { id: 42, label: "Černá", _mod: 5 } },
  ]);
  const settings = new Map([["x:profile", '{"shopName":"Dílna"}']]);
  const file = JSON.parse(await (await fullBackup(settings)).text());
  expect(file).toMatchObject({ format: "trelmo-full-backup", version: 1 });
  expect(file.records).toEqual({ ...(await collectLocal()), "x:profile": { shopName: "Dílna" } });
  await applyLocal([{ key: "l:i" }, { key: "s:spools:42" }]);
});
