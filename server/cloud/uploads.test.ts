import { setImmediate as settled } from "node:timers/promises";
import { expect, test } from "vitest";
import { uploadRoom } from "./uploads.ts";

const MB = 1_000_000;

test("whoever sends slowly holds up only himself, and nobody waits for ever", async () => {
  const uploads = uploadRoom(100 * MB, 50 * MB);
  const entered: string[] = [];
  const leave = new Map<string, () => void>();
  const enter = async (name: string, megabytes: number) => {
    const [caller = ""] = name;
    void uploads.enter({ caller, bytes: megabytes * MB }).then((leaves) => {
      entered.push(name);
      leave.set(name, leaves);
    });
    await settled();
  };
  const next = async (name: string) => {
    leave.get(name)?.();
    await settled();
    return entered.splice(0);
  };
  for (const [name, megabytes] of Object.entries({ a1: 50, a2: 50, b1: 20, c1: 40, b2: 10, d0: 0 }))
    await enter(name, megabytes);
  expect(entered.splice(0), "c1 is the first without room, so b2 waits behind it").toEqual(["a1", "b1", "d0"]);
  expect(await next("b1")).toEqual(["c1", "b2"]);
  expect(await next("a1")).toEqual(["a2"]);
});
