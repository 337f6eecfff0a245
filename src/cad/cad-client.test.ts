/*
 * Drives the CAD client with a worker that only records its messages and replies when a test says
 * so. The compile step is spied on to count its calls or to let it succeed, fail or hang. Requests
 * are started without awaiting them, reduced by outcome to a text or an error message, and then
 * answered or cancelled from outside. The client is imported inside each test, after the setup,
 * because its worker and its readiness live in module state that has to start afresh.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { CadRequest } from "./cad-interface.ts";
import { box } from "./recipe-samples.ts";

class TrialWorker {
  static started: TrialWorker[] = [];
  readonly asked: { id: number; request: CadRequest }[] = [];
  onmessage?: (event: { data: object }) => void;
  constructor() {
    TrialWorker.started.push(this);
  }
  postMessage(message: { id: number; request: CadRequest }) {
    this.asked.push(message);
  }
  terminate() {}
  /**
   * Takes the id of the latest message, so a test has to wait until its request was posted; before
   * that the id is undefined.
   */
  answer(message: object) {
    this.onmessage?.({ data: { id: this.asked.at(-1)?.id, ...message } });
  }
}

beforeEach(() => {
  TrialWorker.started = [];
  vi.resetModules();
  vi.stubGlobal("Worker", TrialWorker);
  vi.stubGlobal("fetch", async () => new Response());
  // Vitest runs the returned function after each test, which keeps the stubs from leaking into the
  // next one.
  return () => {
    vi.unstubAllGlobals();
    vi.unstubAllEnvs();
    vi.restoreAllMocks();
  };
});

const cube = box(10, 10, 10);
const outcome = (request: Promise<unknown>) => request.then(String, (error: Error) => error.message);
const asked = (count: number) =>
  vi.waitUntil(() => TrialWorker.started.find((worker) => worker.asked.length === count));

test("all clients share one kernel, and one that cancels ends only its own work", async () => {
  const compile = vi.spyOn(WebAssembly, "compileStreaming").mockResolvedValue({} as WebAssembly.Module);
  const { createCADClient } = await import("./cad-client.ts");
  const reported: string[] = [];
  const panel = createCADClient({ status: (value) => reported.push(value) });
  const other = createCADClient();
  const first = outcome(panel.analyze(cube));
  (await asked(1)).answer({ answer: "solid" });
  expect(await first).toBe("solid");
  const stopped = outcome(panel.analyze(cube));
  const kept = outcome(other.volume(cube));
  // The first worker now has two messages: the answered one and the one about to be stopped.
  await asked(2);
  panel.cancel();
  expect(await stopped).toBe("Výpočet zrušen. Původní model zůstal zachovaný.");
  // Cancelling costs the first worker its life, and the other client's volume request has to be
  // answered by a second one.
  const [, next] = await vi.waitUntil(() => TrialWorker.started.length === 2 && TrialWorker.started);
  next?.answer({ answer: 1000 });
  expect(await kept).toBe("1000");
  // The second request begins with "working" because the worker has answered once. The other
  // client's request leaves no trace here, as each client reports only its own.
  expect(reported).toEqual(["loading", "ready", "working", "idle"]);
  expect(compile).toHaveBeenCalledTimes(1);
});

test("whoever waits for the kernel is told how much of it has come", async () => {
  vi.stubEnv("KERNEL_BYTES", "3");
  vi.stubGlobal("fetch", async () => new Response(new Uint8Array(1)));
  // A compilation that doesn't settle keeps load waiting, so that only the cancelling can end it.
  vi.spyOn(WebAssembly, "compileStreaming").mockReturnValue(new Promise(() => {}));
  const { createCADClient } = await import("./cad-client.ts");
  const reported: string[] = [];
  const client = createCADClient({ status: (...status) => reported.push(status.join(" ").trim()) });
  const waiting = outcome(client.load());
  await vi.waitUntil(() => reported.length === 3);
  client.cancel("stopped");
  expect(await waiting).toBe("stopped");
  // One byte of three gives 33. The later plain "loading" comes without a percentage, whose empty
  // place the trim removes.
  expect(reported).toEqual(["loading", "loading 33", "loading", "idle"]);
});

test("a kernel that could not be loaded is loaded again by the next request; waiting for it can be stopped", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const compile = vi
    .spyOn(WebAssembly, "compileStreaming")
    .mockRejectedValueOnce(new TypeError("Failed to fetch"))
    .mockReturnValue(new Promise(() => {}));
  const { createCADClient } = await import("./cad-client.ts");
  const client = createCADClient();
  expect(await outcome(client.analyze(cube))).toMatch(/^Přesné CAD jádro se nepodařilo stáhnout/);
  const waiting = outcome(client.analyze(cube));
  // The request is already counted here, since analyze runs synchronously up to its first wait;
  // otherwise cancel would return without doing anything.
  client.cancel("stopped");
  expect(await waiting).toBe("stopped");
  // The second call shows that the failed compilation wasn't kept for later requests.
  expect(compile).toHaveBeenCalledTimes(2);
});

test("a file that is no STEP file is refused before the kernel is loaded", async () => {
  const compile = vi.spyOn(WebAssembly, "compileStreaming");
  const { importStep } = await import("./cad-client.ts");
  const file = new TextEncoder().encode("solid cube").buffer;
  expect(await outcome(importStep(file, {}, new AbortController().signal))).toContain("Soubor STEP je poškozený");
  expect(compile).not.toHaveBeenCalled();
});
