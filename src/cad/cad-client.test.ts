import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createCADClient } from "./cad-client.ts";
import type { CadReply, CadRequest } from "./cad-interface.ts";
import { box } from "./recipe-samples.ts";

const workers: FakeWorker[] = [];
class FakeWorker {
  readonly requests: CadRequest[] = [];
  isRunning = true;
  onmessage?: (event: { data: CadReply }) => void;
  onerror?: (event: { preventDefault(): void }) => void;

  constructor() {
    workers.push(this);
  }
  postMessage(request: CadRequest) {
    this.requests.push(request);
  }
  terminate() {
    this.isRunning = false;
  }
  answer(reply: CadReply) {
    this.onmessage?.({ data: reply });
  }
}

beforeEach(() => {
  workers.length = 0;
  vi.useFakeTimers();
  vi.stubGlobal("Worker", FakeWorker);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const cube = box(10, 10, 10);

function watchedClient() {
  const reported: string[] = [];
  return { client: createCADClient({ status: (value) => reported.push(value) }), reported };
}

/** The outcome of a request as text, without an unhandled rejection while it is pending. */
const outcome = (request: Promise<unknown>) => request.then(String, (error: Error) => error.message);

test("the worker starts with the first request and answers each by its number", async () => {
  const { client, reported } = watchedClient();
  expect(workers).toHaveLength(0);
  const first = outcome(client.analyze(cube));
  const second = outcome(client.volume(cube));
  const [worker] = workers;
  expect(worker?.requests).toMatchObject([
    { id: 1, type: "analyze", root: cube, options: {} },
    { id: 2, type: "volume", root: cube },
  ]);
  worker?.answer({ id: 2, result: "second" });
  worker?.answer({ id: 7, result: "nobody asked" });
  worker?.answer({ id: 1, result: "first" });
  expect(await Promise.all([first, second])).toEqual(["first", "second"]);
  expect(reported).toEqual(["loading", "loading", "loading", "working", "ready"]);
});

test("a worker has 120 s until its first result, whatever it refuses before, and 60 s afterwards", async () => {
  const { client, reported } = watchedClient();
  const refused = outcome(client.analyze(cube));
  workers[0]?.answer({ id: 1, error: "Operace by odstranila celé těleso." });
  expect(await refused).toBe("Operace by odstranila celé těleso.");
  const slow = outcome(client.analyze(cube));
  vi.advanceTimersByTime(119_000);
  workers[0]?.answer({ id: 2, result: "slow" });
  expect(await slow).toBe("slow");

  const late = outcome(client.analyze(cube));
  const behind = outcome(client.analyze(cube));
  vi.advanceTimersByTime(60_000);
  const tooLong = "Výpočet trval příliš dlouho a byl zastaven. Zkus jednodušší tvar nebo menší poloměr.";
  expect(await Promise.all([late, behind])).toEqual([tooLong, tooLong]);
  expect(workers[0]?.isRunning).toBe(false);
  expect(reported.at(-1)).toBe("idle");

  void outcome(client.analyze(cube));
  expect(workers[1]?.requests[0]?.id).toBe(5);
});

test("cancelling ends a worker that computes and leaves an idle one alone", async () => {
  const { client } = watchedClient();
  const done = client.analyze(cube);
  workers[0]?.answer({ id: 1, result: "done" });
  await done;
  client.cancel();
  expect(workers[0]?.isRunning).toBe(true);

  const cancelled = outcome(client.analyze(cube));
  client.cancel();
  expect(await cancelled).toBe("Výpočet zrušen. Původní model zůstal zachovaný.");
  expect(workers[0]?.isRunning).toBe(false);
});

test("a worker that dies fails whoever waits, and a late word of it does not touch the next one", async () => {
  const { client } = watchedClient();
  const lost = outcome(client.analyze(cube));
  const preventDefault = vi.fn();
  workers[0]?.onerror?.({ preventDefault });
  expect(await lost).toBe("CAD jádro se nepodařilo spustit. Zkus operaci znovu.");
  const next = outcome(client.analyze(cube));
  workers[0]?.onerror?.({ preventDefault });
  workers[1]?.answer({ id: 2, result: "next" });
  expect(await next).toBe("next");
  expect(preventDefault).toHaveBeenCalledTimes(2);
});
