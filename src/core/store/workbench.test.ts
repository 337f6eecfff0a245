import "fake-indexeddb/auto";
import { afterEach, expect, test, vi } from "vitest";
import { isUnfinished, keepUnfinished } from "../platform/unfinished.ts";
import { createWorkbench } from "./workbench.ts";

afterEach(() => void vi.restoreAllMocks());

const asItIs = { pack: (work: string) => work, unpack: (work: string) => work };
const cube = { project: "box", id: "cube", shape: "40 × 40 × 40" };

test("work is there for the next window as long as its part is the same, and gone when it was applied and saved", async () => {
  const outdated = vi.fn();
  const [here, there] = [createWorkbench(asItIs), createWorkbench({ ...asItIs, outdated })];
  let work: string | undefined;
  here.begin(cube, () => work);
  expect(isUnfinished(), "nothing is done yet").toBe(false);
  work = "a nose";
  here.changed();
  expect(isUnfinished()).toBe(true);
  await keepUnfinished();
  expect(await there.take(cube)).toBe("a nose");
  expect(await there.take({ ...cube, shape: "60 × 40 × 40" })).toBeUndefined();
  expect(outdated, "nothing is kept back in silence").toHaveBeenCalledOnce();

  let save = () => {};
  here.end(new Promise<void>((saved) => (save = saved)));
  expect(await there.take(cube), "the page may be lost before that").toBe("a nose");
  save();
  await keepUnfinished();
  expect(await there.take(cube)).toBeUndefined();
});

test("work that finds no room in the store stays in the page, which then isn't left without a question", async () => {
  const bench = createWorkbench(asItIs);
  vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(() => {
    throw new DOMException("", "QuotaExceededError");
  });
  for (const id of ["cube", "ball"]) {
    bench.begin({ ...cube, id }, () => `ears of the ${id}`);
    expect(bench.leave()).toBe(true);
    await keepUnfinished();
  }
  expect(isUnfinished()).toBe(true);
  expect(await bench.take(cube)).toBe("ears of the cube");
});

test("what is left in one window stays for it, although another one has ended its own meanwhile", async () => {
  const [here, there] = [createWorkbench(asItIs), createWorkbench(asItIs)];
  here.begin(cube, () => "a nose");
  await keepUnfinished();
  there.begin(cube, () => "ears");
  there.end();
  await keepUnfinished();
  here.leave();
  expect(await here.take(cube)).toBe("a nose");
});
