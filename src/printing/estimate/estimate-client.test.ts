import { beforeEach, expect, test, vi } from "vitest";
import { estimateInWorker } from "./estimate-client.ts";
import { KOBRA3V2_PROFILE } from "./profile.ts";

/** Answers when it is told to. */
class TrialWorker {
  static started: TrialWorker[] = [];
  onmessage?: (event: { data: unknown }) => void;
  asked: number[] = [];
  ended = false;
  constructor() {
    TrialWorker.started.push(this);
  }
  postMessage({ id }: { id: number }) {
    this.asked.push(id);
  }
  terminate() {
    this.ended = true;
  }
  send(message: object) {
    this.onmessage?.({ data: { id: this.asked.at(-1), ...message } });
  }
}

beforeEach(() => {
  vi.stubGlobal("Worker", TrialWorker);
  return () => vi.unstubAllGlobals();
});

const ask = (onProgress?: (share: number) => void, signal?: AbortSignal) =>
  estimateInWorker(new Float32Array(9), KOBRA3V2_PROFILE, onProgress, signal);

test("each caller gets its own answer; who stops waiting doesn't hold up the others", async () => {
  const stopping = new AbortController();
  const shares: number[][] = [[], []];
  const first = ask((share) => shares[0]!.push(share), stopping.signal);
  const second = ask((share) => shares[1]!.push(share));
  const third = ask(undefined, stopping.signal);
  const worker = await vi.waitUntil(() => TrialWorker.started.find(({ asked }) => asked.length === 1));
  worker.send({ progress: 0.2 });
  stopping.abort();
  await expect(first).rejects.toBe(stopping.signal.reason);
  expect(worker.ended).toBe(true);

  const next = await vi.waitUntil(() => TrialWorker.started.find(({ ended, asked }) => !ended && asked.length));
  next.send({ progress: 0.4 });
  next.send({ answer: { seconds: 2 } });
  await expect(second).resolves.toEqual({ seconds: 2 });
  await expect(third).rejects.toBe(stopping.signal.reason);
  expect(shares).toEqual([[0.2], [0.4]]);
});
