import { afterEach, expect, test, vi } from "vitest";
import { createPcBackup } from "./pc-backup.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const MINUTE = 60_000;

test("a backup waits for quiet, and for half an hour after the last accepted one", async () => {
  vi.useFakeTimers({ now: 10 ** 12 });
  const send = vi.fn(async () => ({ ok: true }));
  vi.stubGlobal("fetch", send);
  const backup = createPcBackup(async () => ({ "p:a": { name: "Držák" } }));

  backup.schedule();
  await vi.advanceTimersByTimeAsync(2 * MINUTE);
  backup.schedule();
  await vi.advanceTimersByTimeAsync(2 * MINUTE);
  expect(send).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(send).toHaveBeenCalledOnce();

  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  send.mockResolvedValueOnce({ ok: false });
  backup.schedule();
  await vi.advanceTimersByTimeAsync(19 * MINUTE);
  expect(send).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(send).toHaveBeenCalledTimes(2);

  backup.schedule(0);
  await vi.advanceTimersByTimeAsync(0);
  expect(send).toHaveBeenCalledTimes(3);
});
