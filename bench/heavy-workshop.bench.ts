/** A workshop that imports models: 15 projects of 100,000 triangles, each with eight saved versions. WORKSHOP=300 makes more of them. */
import { bench } from "vitest";
import { openBuiltApp } from "./built-app.ts";

const PROJECTS = Number(process.env.WORKSHOP ?? 15);

const page = await openBuiltApp(async () => {});
await page.evaluate(fillStore, PROJECTS);
await page.reload();
// As an earlier version of the app has left them, they are put in order once.
await page.waitForFunction((count) => document.querySelectorAll(".project-card").length === count, PROJECTS, {
  timeout: 600_000,
});

bench("the first card after a cold start", async () => {
  await page.reload();
  await page.locator(".project-card").first().waitFor();
});

bench("the projects screen opens (under 300 ms)", () => page.evaluate(visit, "projects"));
bench("another screen opens", () => page.evaluate(visit, "wiki"));

await page.locator(".project-open").first().click();
await page.waitForFunction(() => document.getElementById("count")?.textContent === "1");
let edits = 0;
bench("a changed colour is saved, with the pause of 350 ms before (under 650 ms)", () =>
  page.evaluate(recolor, `#0000${10 + (edits++ % 80)}`),
);

/** A page function, as is each of those below. */
async function fillStore(count: number) {
  const request = indexedDB.open("nubrix", 1);
  await new Promise((resolve) => request.addEventListener("success", resolve));
  for (let i = 0; i < count; i++) {
    const corners = Float32Array.from({ length: 900_000 }, (_, at) => ((at * 7919 + i * 104_729) % 1000) / 1000 - 0.5);
    corners.set([-0.5, -0.5, -0.5, 0.5, 0.5, 0.5]);
    const file = new FileReader();
    file.readAsDataURL(new Blob([corners]));
    await new Promise((resolve) => file.addEventListener("load", resolve));
    const positions = String(file.result).slice(String(file.result).indexOf(",") + 1);
    const model = (version: number) => ({
      bodies: [
        {
          ...{ id: "a", type: "mesh", name: "Socha", color: `#63b5a${version}`, size: [50, 50, 50], pos: [0, 25, 0] },
          ...{ rot: [0, 0, 0], mesh: { encoding: "float32-le", triangles: 100_000, positions } },
        },
      ],
      photoDraft: null,
    });
    const time = new Date(i * 1e9).toISOString();
    const transaction = request.result.transaction("projects", "readwrite");
    transaction.objectStore("projects").put({
      ...{ id: `${i}`, name: `Socha ${i}`, parentId: null, revision: 9, document: model(8) },
      ...{ createdAt: time, updatedAt: time, thumbnail: null, thumbnailVersion: 0 },
      recovery: Array.from({ length: 8 }, (_, version) => ({ savedAt: time, document: model(version) })),
    });
    await new Promise((resolve) => transaction.addEventListener("complete", resolve));
  }
  request.result.close();
}

async function visit(name: string) {
  const screen = document.querySelector(`[data-screen=${name}]`) as HTMLElement;
  const opened = new Promise<void>((resolve) => {
    const observer = new MutationObserver(() => {
      if (screen.ariaBusy) return;
      observer.disconnect();
      resolve();
    });
    observer.observe(screen, { attributeFilter: ["aria-busy"] });
  });
  location.assign(`#${name}`);
  // The same address again is no change.
  if (document.body.dataset.activeScreen === name) document.querySelector<HTMLElement>(`[data-nav=${name}]`)?.click();
  await opened;
}

async function recolor(color: string) {
  const field = document.getElementById("color") as HTMLInputElement;
  const saved = document.getElementById("saved") as HTMLElement;
  field.value = color;
  field.dispatchEvent(new Event("change"));
  while (saved.textContent !== "Uloženo v zařízení") await new Promise((resolve) => setTimeout(resolve, 2));
}
