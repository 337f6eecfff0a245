/** The quick tests share their processes: what one file has put in the place of the page's globals ends with it. */
import { afterAll, vi } from "vitest";

afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});
