import { beforeEach, expect, test, vi } from "vitest";
import { createWorkerClient } from "./worker-requests.ts";

/** Answers when it is told to. */
class TrialWorker {
  readonly asked: { id: number; request: string }[] = [];
  isRunning = true;
  onmessage?: (event: { data: object }) => void;
  onerror?: (event: { preventDefault(): void }) => void;
  postMessage(message: { id: number; request: string }) {
    this.asked.push(message);
  }
  terminate() {
    this.isRunning = false;
  }
  answer(message: object) {
    this.onmessage?.({ data: { id: this.asked.at(-1)?.id, ...message } });
  }
}

let workers: TrialWorker[];
const start = () => {
  workers.push(new TrialWorker());
  return workers.at(-1) as unknown as Worker;
};
const outcome = (answer: Promise<unknown>) => answer.then(String, (error: Error) => error.message);

beforeEach(() => {
  workers = [];
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

test("what one caller stops, or waits for too long, takes nothing from the others", async () => {
  const client = createWorkerClient<string, string>(start, "dead");
  const stopping = new AbortController();
  const limit = { ms: 1000, text: "too long" };
  const answers = [
    outcome(client.ask("stopped", { signal: stopping.signal })),
    outcome(client.ask("slow", { limit })),
    outcome(client.ask("never begun", { signal: stopping.signal })),
    outcome(client.ask("quick", { limit })),
    outcome(client.ask("refused")),
    outcome(client.ask("crashing")),
    outcome(client.ask("last")),
  ];
  // Neither the time in the queue counts, nor that until the worker's files are there.
  vi.advanceTimersByTime(5000);
  stopping.abort(new Error("stopped"));
  vi.advanceTimersByTime(5000);
  workers[1]?.answer({ isReady: true });
  vi.advanceTimersByTime(1000);
  workers[2]?.answer({ answer: "done" });
  workers[2]?.answer({ error: { message: "no", isRefusal: true } });
  workers[2]?.onerror?.({ preventDefault() {} });
  // A late word of an ended worker is nobody's answer.
  workers[1]?.answer({ answer: "late" });
  workers[3]?.answer({ answer: "done" });
  expect(await Promise.all(answers)).toEqual(["stopped", "too long", "stopped", "done", "no", "dead", "done"]);
  expect(workers.map(({ asked }) => asked.map(({ request }) => request))).toEqual([
    ["stopped"],
    ["slow"],
    ["quick", "refused", "crashing"],
    ["last"],
  ]);
  expect(workers.map(({ isRunning }) => isRunning)).toEqual([false, false, false, true]);
});

test("a worker ends after its rest, at once when it has none", async () => {
  const resting = createWorkerClient<string, string>(start, "dead", { rest: 1000 });
  const single = createWorkerClient<string, string>(start, "dead", { rest: 0 });
  const answers = [resting.ask("a"), single.ask("b")];
  for (const worker of workers) worker.answer({ answer: "done" });
  await Promise.all(answers);
  expect(workers.map(({ isRunning }) => isRunning)).toEqual([true, false]);
  vi.advanceTimersByTime(900);
  const late = resting.ask("c");
  vi.advanceTimersByTime(900);
  workers[0]?.answer({ answer: "done" });
  await late;
  expect(workers[0]?.isRunning).toBe(true);
  vi.advanceTimersByTime(1000);
  expect(workers[0]?.isRunning).toBe(false);
});

test("a worker that was loaded ahead takes the next request, unless its files never came", async () => {
  const client = createWorkerClient<string, string>(start, "dead");
  client.prepare();
  workers[0]?.onerror?.({ preventDefault() {} });
  client.prepare();
  const answer = client.ask("a");
  workers[1]?.answer({ answer: "done" });
  expect(await answer).toBe("done");
  expect(workers).toHaveLength(2);
});

test("files that never came are told from a request that failed, so that it can be asked again", async () => {
  const answer = createWorkerClient<string, string>(start, "dead").ask("a");
  workers[0]?.onerror?.(new Event("error"));
  await expect(answer).rejects.toMatchObject({ reason: "not-loaded" });
});
