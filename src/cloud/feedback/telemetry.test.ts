/*
 * Runs the telemetry queue against fake timers and a replaced browser: a map for the storage, a
 * plain object for the navigator and a `fetch` that records each body. Tests change `settings` and
 * `device`, move the clock and then look at `sent`. Every test imports the module anew, because
 * its queue, timer and set of reported errors live at module level and would otherwise leak from
 * one test into the next.
 */
import { afterAll, beforeEach, expect, test, vi } from "vitest";

const settings = new Map<string, string>();
const device = { onLine: true, webdriver: false, userAgent: "Mozilla (iPhone)" };
let telemetry: typeof import("./telemetry.ts");
let sent: { clientId: string; platform: string; events: { kind: string; event: string; meta: { stack?: string } }[] }[];

beforeEach(async () => {
  vi.useFakeTimers();
  // Without this the import below would return the module already loaded, with the queue of the
  // previous test.
  vi.resetModules();
  sent = [];
  settings.clear();
  Object.assign(device, { onLine: true, webdriver: false });
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => settings.get(key) ?? null,
    setItem: (key: string, value: string) => settings.set(key, value),
  });
  vi.stubGlobal("navigator", device);
  vi.stubGlobal("window", {});
  vi.stubGlobal("location", { host: "example.org", origin: "https://example.org" });
  vi.stubGlobal("fetch", async (_: string, { body }: { body: string }) => {
    sent.push(JSON.parse(body));
    return new Response("");
  });
  telemetry = await import("./telemetry.ts");
});

afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * One inner list for each request, holding the names of the events in the order they were tracked.
 */
const names = () => sent.map(({ events }) => events.map(({ event }) => event));

test("nothing is kept before the person agrees, and nothing is sent after they refuse", () => {
  telemetry.trackEvent("before");
  telemetry.setTelemetryEnabled(true);
  telemetry.trackEvent("after");
  telemetry.setTelemetryEnabled(false);
  // The flush falls due while the switch is off, so it returns without touching the queue. That is
  // why "after" can still be sent once the person agrees again.
  vi.runAllTimers();
  expect(names()).toEqual([]);
  telemetry.setTelemetryEnabled(true);
  telemetry.flushTelemetry();
  expect(names()).toEqual([["after"]]);
  expect(sent[0]).toMatchObject({ clientId: expect.stringMatching(/^[\da-f]{16}$/), platform: "mobile-web" });
});

test("events wait for one another, for the network, and travel by twenty-five", () => {
  telemetry.setTelemetryEnabled(true);
  device.onLine = false;
  // The first event starts the only timer. It ends offline, so all 30 stay queued; "next" makes 31
  // and starts a new timer. That one sends 25, and six wait for a later flush.
  for (let n = 0; n < 30; n++) telemetry.trackEvent(`${n}`);
  vi.advanceTimersByTime(4000);
  expect(sent).toEqual([]);
  device.onLine = true;
  telemetry.trackEvent("next");
  vi.advanceTimersByTime(3999);
  expect(sent).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(names().map(({ length }) => length)).toEqual([25]);
});

test("the same error is reported once, cut to what helps", () => {
  telemetry.setTelemetryEnabled(true);
  // Both calls give the same key, so the second is dropped. The empty message after them is
  // dropped too, leaving one request with one event.
  for (let time = 0; time < 2; time++) telemetry.trackError("promise", "x".repeat(500), "s".repeat(1000));
  telemetry.trackError("error", "");
  vi.advanceTimersByTime(1500);
  const meta = { message: "x".repeat(400), stack: "s".repeat(900) };
  expect(sent.map(({ events }) => events)).toEqual([[expect.objectContaining({ kind: "error", meta })]]);
});
