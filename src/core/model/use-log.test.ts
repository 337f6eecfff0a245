import { expect, test } from "vitest";
import { missedUses, noted, type UseLog } from "./use-log.ts";

interface Use {
  by: number;
  at: string;
}

test("what only the other device has taken is missing, but not what was forgotten here", () => {
  const logOf = (...days: number[]) =>
    days.reduce<UseLog<Use>>(
      (log, day) => noted(log, { by: day, at: new Date(Date.UTC(2030, 0, day)).toISOString() }),
      {},
    );
  const later = Array.from({ length: 48 }, () => 40);
  const here = logOf(1, 2, 20, ...later, 40);
  expect(here.uses?.map(({ by }) => by)).toEqual([20, ...later, 40]);
  expect(missedUses(here, logOf(1, 2, 19, 20)).map(({ by }) => by)).toEqual([19]);
  expect(missedUses({}, logOf(1))).toHaveLength(1);
  expect(missedUses(logOf(1, 60), logOf(1, 2)), "so far the log reaches").toHaveLength(1);
  expect(missedUses(logOf(150), logOf(150, 4, 5)), "after a clock that was ahead").toHaveLength(2);
});
