/** The quick tests share their processes: what one file has put into the page, the databases or the modules ends with it. */
import { IDBFactory } from "fake-indexeddb";
import { afterAll, vi } from "vitest";

afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.resetModules();
  if ("indexedDB" in globalThis) globalThis.indexedDB = new IDBFactory();
});
