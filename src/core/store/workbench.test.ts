import "fake-indexeddb/auto";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { isUnfinished, keepUnfinished } from "../platform/unfinished.ts";
import { keepWork, keptWork } from "./unfinished-work.ts";
import { createWorkbench } from "./workbench.ts";

/** What all windows hold. A page that is lost lets go of it. */
const held = new Set<string>();

beforeEach(() => {
  held.clear();
  vi.stubGlobal("navigator", {
    locks: {
      async request(name: string, _options: unknown, act: (lock: unknown) => Promise<void>) {
        if (held.has(name)) return act(null);
        held.add(name);
        await act({ name });
        held.delete(name);
      },
    },
  });
});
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
  expect(await there.take(cube), "it is in hand").toBeUndefined();
  held.clear();
  expect(await there.take(cube)).toBe("a nose");
  const wider = { ...cube, shape: "60 × 40 × 40" };
  expect(await there.take(wider)).toBeUndefined();
  expect(outdated, "nothing is kept back in silence").toHaveBeenCalledOnce();
  there.begin(wider, () => undefined);
  there.end();
  await keepUnfinished();
  expect(await there.take(cube), "who has looked has given up nothing").toBe("a nose");

  let save = () => {};
  here.end(new Promise<void>((saved) => (save = saved)));
  expect(await there.take(cube), "the page may be lost before that").toBe("a nose");
  save();
  await keepUnfinished();
  expect(await there.take(cube)).toBeUndefined();
});

test("an earlier version finds the work where its own lay, and nobody's is written over there", async () => {
  const ball = { ...cube, id: "ball" };
  const place = ["box", "ball"] as const;
  await keepWork(place, { stamp: "1", shape: ball.shape, packed: "a nose" });
  const [here, there] = [createWorkbench(asItIs), createWorkbench(asItIs)];
  const left = await here.take(ball);
  here.begin(ball, () => `${left} and ears`);
  there.begin(ball, () => "a tail");
  await keepUnfinished();
  expect(await keptWork(place)).toMatchObject({ shape: ball.shape, packed: "a nose and ears" });
  here.leave();
  there.leave();
  await keepUnfinished();
  const wider = { ...ball, shape: "60 × 40 × 40" };
  here.begin(wider, () => "a hat");
  await keepUnfinished();
  expect(await keptWork(place)).toMatchObject({ packed: "a nose and ears" });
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

const wall = { ...cube, id: "wall" };

/** A window in which words are written on the wall. */
function wordsWindow(applied: string[]) {
  const bench = createWorkbench({ pack: (words: string[]) => words, unpack: (words: string[]) => words });
  let words: string[] | undefined;
  return {
    isOpen: () => words !== undefined,
    async open() {
      words = (await bench.take(wall)) ?? [];
      bench.begin(wall, () => (words?.length ? words : undefined));
      return words.length > 0;
    },
    write(word: string) {
      words = [...(words ?? []), word];
      bench.changed();
    },
    apply() {
      applied.push(...(words ?? []));
      bench.end();
      words = undefined;
    },
    leave() {
      bench.leave();
      words = undefined;
    },
  };
}

test("whatever is written in several windows is applied or found again, and that once", async () => {
  let seed = 1;
  const oneOf = <Each>(list: readonly Each[]): Each => {
    seed = (seed * 48271) % 2147483647;
    return list[seed % list.length]!;
  };
  for (let walk = 0; walk < 10; walk++) {
    const written: string[] = [];
    const applied: string[] = [];
    const open = () => [1, 2, 3].map(() => wordsWindow(applied));
    let windows = open();
    async function closeBrowser() {
      await keepUnfinished();
      held.clear();
      windows = open();
    }
    let last = windows[0];
    for (let step = 0; step < 40; step++) {
      const window = oneOf(windows);
      // Nobody gets from one window into another before the work is stored.
      if (window !== last) await keepUnfinished();
      last = window;
      const act = oneOf(["write", "write", "write", "apply", "leave", "leave", "close", "restore"] as const);
      if (act === "close" || act === "restore") {
        await closeBrowser();
        // Each shows at once what it showed before.
        if (act === "restore") await Promise.all(windows.map((each) => each.open()));
      } else if (!window.isOpen()) await window.open();
      else if (act === "write") {
        written.push(`${step}`);
        window.write(`${step}`);
      } else window[act]();
    }
    await closeBrowser();
    while (await windows[0]!.open()) windows[0]!.apply();
    expect(applied.sort(), `walk ${walk}`).toEqual(written.sort());
  }
});

test("a page that goes away sends its last entry although the one before is still being written", async () => {
  const bench = createWorkbench(asItIs);
  let work = "a nose";
  bench.begin({ ...cube, id: "quick" }, () => work);
  await keepUnfinished();
  const put = vi.spyOn(IDBObjectStore.prototype, "put");
  for (work of ["a nose and ears", "a nose, ears and a hat"]) {
    bench.changed();
    void keepUnfinished();
  }
  // No answer of the database arrives there any more.
  for (let turn = 0; turn < 100; turn++) await null;
  expect(put).toHaveBeenCalledTimes(2);
  await keepUnfinished();
});

test("a slow store keeps what was typed last, and each window finds what another one has added", async () => {
  const [here, there] = [createWorkbench(asItIs), createWorkbench(asItIs)];
  const slow = { ...cube, id: "slow" };
  // Two windows may write within one tick of the clock.
  vi.spyOn(Date, "now").mockReturnValue(Date.now());
  let work = "a nose";
  const put = vi.spyOn(IDBObjectStore.prototype, "put");
  const goOn = (words: string) => {
    work = words;
    here.changed();
    void keepUnfinished();
  };
  here.begin(slow, () => work);
  goOn("a nose");
  goOn("a nose and ears");
  while (!put.mock.calls.length) await new Promise(setImmediate);
  goOn("a nose, ears and a hat");
  await keepUnfinished();
  expect(await keptWork(["box", "slow"])).toMatchObject({ packed: "a nose, ears and a hat" });

  here.leave();
  await keepUnfinished();
  const left = await there.take(slow);
  there.begin(slow, () => `${left} and a tail`);
  there.leave();
  await keepUnfinished();
  expect(await here.take(slow)).toBe("a nose, ears and a hat and a tail");
});

test("what is taken back while it is still being stored doesn't come back", async () => {
  const bench = createWorkbench(asItIs);
  let work: string | undefined = "a nose";
  bench.begin({ ...cube, id: "clean" }, () => work);
  void keepUnfinished();
  work = undefined;
  bench.changed();
  await keepUnfinished();
  expect(await keptWork(["box", "clean"])).toBeUndefined();
});

test("what a page was still telling the store when it went away is known to the next one", async () => {
  const texts = new Map<string, string>();
  vi.stubGlobal("localStorage", {
    get length() {
      return texts.size;
    },
    key: (at: number) => [...texts.keys()][at],
    getItem: (name: string) => texts.get(name) ?? null,
    setItem: (name: string, text: string) => texts.set(name, text),
    removeItem: (name: string) => texts.delete(name),
  });
  const json = { from: (words: string) => [words], to: (stored: unknown) => (stored as string[])[0]! };
  const open = () => createWorkbench({ ...asItIs, json });
  const lost = { ...cube, id: "lost" };
  /** The store doesn't answer that page any more. */
  async function goAway() {
    const asked = vi.fn(() => new Promise(() => {}) as never);
    const spies = (["put", "delete"] as const).map((name) =>
      vi.spyOn(IDBObjectStore.prototype, name).mockImplementation(asked),
    );
    void keepUnfinished();
    await vi.waitFor(() => expect(asked).toHaveBeenCalled());
    for (const spy of spies) spy.mockRestore();
    held.clear();
  }
  const typing = open();
  typing.begin(lost, () => "a nose");
  await goAway();
  const sending = open();
  expect(await sending.take(lost)).toBe("a nose");
  sending.begin(lost, () => "a nose and ears");
  await goAway();
  const next = open();
  expect(await next.take(lost)).toBe("a nose and ears");
  next.begin(lost, () => "a nose and ears");
  next.end();
  await goAway();
  expect(await open().take(lost)).toBeUndefined();
  const quick = open();
  quick.begin(lost, () => "a hat");
  void keepUnfinished();
  quick.end();
  await goAway();
  expect(await open().take(lost), "sent while the store still had to take it in").toBeUndefined();

  for (const isEnded of [true, false]) {
    const large = createWorkbench(asItIs);
    let work: string | undefined = "more than can be jotted down";
    large.begin(lost, () => work);
    void keepUnfinished();
    await vi.waitFor(async () => expect(await keptWork(["box", "lost"])).toBeDefined());
    work = undefined;
    if (isEnded) large.end();
    else large.changed();
    await goAway();
    expect(await createWorkbench(asItIs).take(lost), "given up").toBeUndefined();
  }

  const closed = createWorkbench(asItIs);
  closed.begin(lost, () => "a tail");
  void keepUnfinished();
  await vi.waitFor(async () => expect(await keptWork(["box", "lost"])).toBeDefined());
  closed.end();
  await goAway();
  const later = { at: Date.now() + 1000, shape: lost.shape, packed: "a beard" };
  await keepWork(["box", "lost"], later);
  expect(await createWorkbench(asItIs).take(lost), "drawn since by an earlier version of the app").toBe("a beard");
  expect(texts.size).toBe(0);
});
