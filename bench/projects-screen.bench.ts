import { bench } from "vitest";
import { openBuiltApp } from "./built-app.ts";

/** 300 projects of 20 parts, each with a picture and eight saved versions. */
const page = await openBuiltApp(fillStore);
await page.locator(".project-card").first().waitFor();

let typed = 0;
bench(
  "a letter typed into the search of 300 cards (under 16 ms)",
  async () => {
    await page.evaluate(typeInto, ["d", "dr", "drž", "dr", "d", ""][typed++ % 6] ?? "");
  },
  { iterations: 60, time: 0 },
);

bench(
  "the projects screen opens with 300 cards (under 300 ms)",
  async () => {
    await page.evaluate(openProjects);
  },
  { iterations: 20, time: 0 },
);

async function fillStore() {
  const request = indexedDB.open("nubrix", 1);
  await new Promise((resolve) => request.addEventListener("success", resolve));
  const transaction = request.result.transaction("projects", "readwrite");
  const canvas = Object.assign(document.createElement("canvas"), { width: 240, height: 200 });
  const pen = canvas.getContext("2d") as CanvasRenderingContext2D;
  for (let i = 0; i < 300; i++) {
    pen.fillStyle = `hsl(${i * 7}, 40%, 60%)`;
    pen.fillRect((i * 37) % 200, (i * 53) % 160, 60, 50);
    const bodies = Array.from({ length: 20 }, (_, id) => ({
      ...{ id: `${id}`, type: "box", name: `Díl ${id}`, color: "#63b5a0" },
      ...{ size: [10, 10, 10], pos: [id * 12, 5, 0], rot: [0, 0, 0] },
    }));
    const document = { bodies, photoDraft: null };
    const time = new Date(i * 1e9).toISOString();
    transaction.objectStore("projects").put({
      ...{ id: `${i}`, name: `${i % 3 ? "Držák" : "Krabička"} ${i}`, parentId: null, revision: 1, document },
      ...{ createdAt: time, updatedAt: time, thumbnail: canvas.toDataURL("image/jpeg"), thumbnailVersion: 2 },
      recovery: Array.from({ length: 8 }, () => ({ savedAt: time, document })),
    });
  }
  await new Promise((resolve) => transaction.addEventListener("complete", resolve));
  request.result.close();
}

function typeInto(text: string) {
  const field = document.getElementById("project-search") as HTMLInputElement;
  field.value = text;
  field.dispatchEvent(new Event("input"));
  // Asking for a size makes the browser lay the page out now.
  return document.body.offsetHeight;
}

async function openProjects() {
  const screen = document.querySelector("[data-screen=projects]") as HTMLElement;
  const opened = new Promise<void>((resolve) => {
    const observer = new MutationObserver(() => {
      if (screen.ariaBusy) return;
      observer.disconnect();
      resolve();
    });
    observer.observe(screen, { attributeFilter: ["aria-busy"] });
  });
  document.querySelector<HTMLElement>("#app-nav [data-nav=projects]")?.click();
  await opened;
  return document.body.offsetHeight;
}
