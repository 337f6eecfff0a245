import { afterEach, expect, test, vi } from "vitest";
import { loadedOnce } from "./loaded-once.ts";

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test("a part is loaded once, but a failure or an endless wait is forgotten", async () => {
  vi.useFakeTimers();
  const load = vi
    .fn<() => Promise<string>>()
    .mockRejectedValueOnce(new TypeError("Failed to fetch"))
    .mockReturnValueOnce(new Promise(() => {}))
    .mockResolvedValue("guide");
  const guide = loadedOnce(load, { failure: "Nejde to.", limit: 1000 });
  await expect(guide()).rejects.toThrow("Nejde to.");
  const endless = expect(guide()).rejects.toThrow("Nejde to.");
  await vi.advanceTimersByTimeAsync(1000);
  await endless;
  expect(await Promise.all([guide(), guide()])).toEqual(["guide", "guide"]);
  expect(load).toHaveBeenCalledTimes(3);
});

test("a part may take long as long as something comes", async () => {
  vi.useFakeTimers();
  const guide = loadedOnce(
    async ({ goOn }) => {
      for (let i = 0; i < 3; i++) {
        await new Promise((come) => setTimeout(come, 900));
        goOn();
      }
      return "guide";
    },
    { limit: 1000 },
  );
  const loaded = guide();
  await vi.advanceTimersByTimeAsync(2700);
  expect(await loaded).toBe("guide");
});

test.each([
  ["the files of a newer version", '<p id="boot-message"><script src="/b.js">', "Je nová verze, načti stránku znovu."],
  ["the same version", '<p id="boot-message"><script src="/a.js">', "Nejde to."],
  ["the login page of a public network", "<form>", "Nejde to."],
])("a missing part, while the server has %s", async (_, page, reason) => {
  vi.stubGlobal("document", { querySelector: () => ({ getAttribute: () => "/a.js" }) });
  vi.stubGlobal("location", new URL("https://example.org/app/"));
  vi.stubGlobal("fetch", async () => new Response(page));
  const part = loadedOnce(() => Promise.reject(new Error("404")), { failure: "Nejde to." });
  await expect(part()).rejects.toThrow(reason);
});
