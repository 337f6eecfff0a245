import "fake-indexeddb/auto";
import { afterEach, expect, test, vi } from "vitest";

afterEach(() => {
  vi.useRealTimers();
});

test("what was in common last outlives the states of a day on which the clock was ahead", async () => {
  const note = async (day: string, ...counts: number[]) => {
    vi.useFakeTimers({ toFake: ["Date"], now: new Date(day) });
    // The app was closed meanwhile.
    vi.resetModules();
    const { findCommon, keepCommon } = await import("./common-records.ts");
    for (const qty of counts) await keepCommon(new Map([["s:spools:1", { qty }]]));
    const [latest, before] = (await findCommon(["s:spools:1"])).get("s:spools:1") ?? [];
    return [latest?.record, before?.record];
  };
  await note("2031-01-01", 1, 2, 3, 4, 5, 6, 7, 8);
  expect(await note("2030-01-02", 9, 10)).toEqual([{ qty: 10 }, { qty: 9 }]);
});
