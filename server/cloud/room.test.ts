import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openRoom, type Place } from "./room.ts";

const MB = 1_000_000;
/** Who is in, by name: the first letter is the account, the second the network. */
let inside: Map<string, Place>;
let ended: string[];
let room: ReturnType<typeof openRoom>;

beforeEach(() => {
  vi.useFakeTimers();
  inside = new Map();
  ended = [];
  room = openRoom(100 * MB, 50 * MB);
});
afterEach(() => void vi.useRealTimers());

async function enter(name: string, megabytes: number) {
  const visitor = { caller: name.slice(0, 1), network: name.slice(1, 2), bytes: megabytes * MB };
  const end = () => void ended.push(name);
  void room.enter({ ...visitor, isGone: () => false, end }).then((place) => inside.set(name, place));
  await vi.advanceTimersByTimeAsync(0);
}
async function leave(name: string) {
  inside.get(name)?.leave();
  inside.delete(name);
  await vi.advanceTimersByTimeAsync(0);
}

test("whoever takes much holds up only himself, and nobody waits for ever", async () => {
  for (const [name, megabytes] of Object.entries({ ax1: 50, ax2: 50, by1: 20, cz1: 40, by2: 10, dz0: 0 }))
    await enter(name, megabytes);
  expect([...inside.keys()], "cz1 is the first without room, so by2 waits behind it").toEqual(["ax1", "by1", "dz0"]);
  await leave("by1");
  expect([...inside.keys()]).toEqual(["ax1", "dz0", "cz1", "by2"]);
  await leave("ax1");
  expect([...inside.keys()]).toContain("ax2");
});

test("many accounts at one place don't take everything", async () => {
  for (const name of ["ax", "bx", "cx", "dy"]) await enter(name, 30);
  expect([...inside.keys()]).toEqual(["ax", "dy"]);
});

test("a slow line is left in peace until somebody needs its room", async () => {
  await enter("ax", 30);
  await enter("by", 30);
  await enter("cz", 30);
  inside.get("cz")?.rest();
  await vi.advanceTimersByTimeAsync(20_000);
  inside.get("by")?.moved(10 * MB);
  expect(ended).toEqual([]);
  await enter("dw", 20);
  await vi.advanceTimersByTimeAsync(1000);
  expect(ended, "by moves, and cz waits for the server").toEqual(["ax"]);
  expect([...inside.keys()]).toContain("dw");
});
