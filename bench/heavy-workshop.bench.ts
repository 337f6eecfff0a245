/** A workshop that imports models: 15 projects of 100,000 triangles, each with eight saved versions. WORKSHOP=300 makes more of them. */
import { readFileSync } from "node:fs";
import { bench } from "vitest";
import { openBuiltApp } from "./built-app.ts";

const PROJECTS = Number(process.env.WORKSHOP ?? 15);
const few = { iterations: 5, time: 0, warmupIterations: 1, warmupTime: 0 };

/**
 * Playwright sends the function's source to the page, so `fillStore` can use its argument and the
 * browser's globals but none of this module's constants.
 */
const page = await openBuiltApp(fillStore, PROJECTS);
// The cards are made with the first list, as after the step from an earlier version of the app.
await page.waitForFunction((count) => document.querySelectorAll(".project-card").length === count, PROJECTS, {
  timeout: 600_000,
});
await page.reload();
await page.locator(".project-card").first().waitFor();
// What comes when the app rests has come, and what was only passing is gone.
await page.waitForTimeout(20_000);
console.log(`Memory of the page on the projects screen (under 150 MB): ${await memoryOfPage()} MB`);

bench(
  "the first card after a start",
  async () => {
    // Returns as soon as the new page begins to arrive, so that the card alone ends the
    // measurement and not the page's load event.
    await page.reload({ waitUntil: "commit" });
    await page.locator(".project-card").first().waitFor();
  },
  few,
);
bench(
  "another screen opens, and the projects again (under 300 ms)",
  async () => {
    await page.evaluate(visit, "library");
    await page.evaluate(visit, "projects");
  },
  few,
);

let edits = 0;
bench(
  "a changed colour is saved, with the pause of 350 ms before (under 650 ms)",
  () => page.evaluate(recolor, `#0000${10 + (edits++ % 80)}`),
  { ...few, setup: () => (edits ? undefined : openFirst()) },
);

async function openFirst() {
  await page.locator(".project-open").first().click();
  // Each stored project has a single part, so a count of 1 shows that it has loaded.
  await page.waitForFunction(() => document.getElementById("count")?.textContent === "1");
}

/** What the largest of the browser's pages keeps for itself, in megabytes; Linux tells it. */
async function memoryOfPage(): Promise<number> {
  const session = await page.context().browser()?.newBrowserCDPSession();
  const { processInfo = [] } = (await session?.send("SystemInfo.getProcessInfo")) ?? {};
  // `RssAnon` leaves out memory backed by files, such as the browser's own program. Linux gives it
  // in kilobytes, hence the division by 1024.
  const kilobytes = processInfo
    .filter(({ type }) => type === "renderer")
    .map(({ id }) => Number(readFileSync(`/proc/${id}/status`, "utf8").match(/RssAnon:\s*(\d+)/)?.[1]));
  return Math.round(Math.max(...kilobytes) / 1024);
}

/** A page function, as is each of those below. */
async function fillStore(count: number) {
  // There is no upgrade step here: the app must have made the stores at its first load, and the
  // version has to match its own.
  const request = indexedDB.open("nubrix", 1);
  await new Promise((resolve) => request.addEventListener("success", resolve));
  const picture = Object.assign(document.createElement("canvas"), { width: 240, height: 200 }).toDataURL("image/jpeg");
  for (let i = 0; i < count; i++) {
    // 100,000 triangles with nine numbers each, in thousandths from -0.5 to 0.499. The project's
    // number shifts the pattern, so that the texts differ: the value at 1 is 0.419 in project 0
    // and 0.148 in project 1.
    const corners = Float32Array.from({ length: 900_000 }, (_, at) => ((at * 7919 + i * 104_729) % 1000) / 1000 - 0.5);
    // Two opposite corners make the mesh fill the unit cube exactly, which the pattern alone would
    // miss by a thousandth.
    corners.set([-0.5, -0.5, -0.5, 0.5, 0.5, 0.5]);
    const file = new FileReader();
    file.readAsDataURL(new Blob([corners]));
    await new Promise((resolve) => file.addEventListener("load", resolve));
    // A data URL carries its base64 after the comma; here that is 4.8 million characters.
    const text = String(file.result).slice(String(file.result).indexOf(",") + 1);
    /** Saved versions name the text by a number; it lies beside them. */
    const model = (version: number, positions: string | bigint) => ({
      bodies: [
        {
          ...{ id: "a", type: "mesh", name: "Socha", color: `#63b5a${version}`, size: [50, 50, 50], pos: [0, 25, 0] },
          ...{ rot: [0, 0, 0], mesh: { encoding: "float32-le", triangles: 100_000, positions } },
        },
      ],
      photoDraft: null,
    });
    const time = new Date(i * 1e9).toISOString();
    // Opened only after the file has been read: a transaction commits by itself when it has no
    // request left, so it would not outlive a wait for anything else.
    const transaction = request.result.transaction(["projects", "settings"], "readwrite");
    transaction.objectStore("projects").put({
      ...{ id: `${i}`, name: `Socha ${i}`, parentId: null, revision: 9, document: model(8, text), recovery: [] },
      ...{ createdAt: time, updatedAt: time, thumbnail: picture, thumbnailVersion: 2 },
    });
    // Versions 0 to 7 differ in the last digit of their colour, and the current document is 8.
    // Their `1n` stands for the text put under the key ending in "1" below.
    const versions = Array.from({ length: 8 }, (_, version) => ({ savedAt: time, document: model(version, 1n) }));
    transaction.objectStore("settings").put(versions, ["versions", `${i}`]);
    transaction.objectStore("settings").put(text, ["versions", `${i}`, "1"]);
    await new Promise((resolve) => transaction.addEventListener("complete", resolve));
  }
  request.result.close();
}

async function visit(name: string) {
  const screen = document.querySelector(`[data-screen=${name}]`) as HTMLElement;
  const opened = new Promise<void>((resolve) => {
    const observer = new MutationObserver(() => {
      // Absent means ready. A value of "false" is a text and would count as busy, so the screen
      // has to remove the attribute.
      if (screen.ariaBusy) return;
      observer.disconnect();
      resolve();
    });
    // Watches before the address changes, or a quick screen could be ready unnoticed. A visit that
    // leaves `aria-busy` untouched would never end.
    observer.observe(screen, { attributeFilter: ["aria-busy"] });
  });
  location.assign(`#${name}`);
  await opened;
}

async function recolor(color: string) {
  const field = document.getElementById("color") as HTMLInputElement;
  const saved = document.getElementById("saved") as HTMLElement;
  field.value = color;
  field.dispatchEvent(new Event("change"));
  // Counts on the label having lost this text by the time `dispatchEvent` returns; otherwise the
  // wait would end at once.
  while (saved.textContent !== "Uloženo v zařízení") await new Promise((resolve) => setTimeout(resolve, 2));
}
