import { bench } from "vitest";
import { openBuiltApp } from "./built-app.ts";

/** A workshop of 300 lines of spools, 1,001 quotes and 2,000 logged prints. */
const page = await openBuiltApp(fillWorkshop);
await page.locator("#app-nav [data-nav=stock]").click();
await page.locator("[data-print-tab=spools]").click();
await page.locator("#stock-spools .spool-card").first().waitFor();

let typed = 0;
bench(
  "a letter typed into the search of the stock (under 50 ms)",
  async () => {
    await page.evaluate(typeInto, ["č", "če", "čern", "če", "č", ""][typed++ % 6] ?? "");
  },
  { iterations: 60, time: 0 },
);

bench(
  "a tab of the workshop opens with all its cards (under 100 ms)",
  async () => {
    await page.evaluate(openTab, ["quotes", "spools"][typed++ % 2] ?? "");
  },
  { iterations: 30, time: 0 },
);

bench(
  "the status of a quote changes (under 100 ms)",
  async () => {
    await page.evaluate(changeStatus, ["sent", "approved"][typed++ % 2] ?? "");
  },
  { iterations: 10, time: 0, setup: lookAtQuotes },
);

bench(
  "a letter typed on a document of the studio (under 16 ms)",
  async () => {
    await page.evaluate(typeOnSheet, String(typed++));
  },
  { iterations: 60, time: 0, setup: () => page.evaluate(openStudio) },
);

async function lookAtQuotes() {
  await page.evaluate(openTab, "quotes");
  await page.locator("#quotes-list .quote-card").first().scrollIntoViewIfNeeded();
  await page.locator("#quotes-list .quote-status").first().waitFor();
}

async function fillWorkshop() {
  const request = indexedDB.open("trelmo-filament", 3);
  request.addEventListener("upgradeneeded", () => {
    for (const name of ["spools", "quotes", "prints", "printers"]) {
      request.result.createObjectStore(name, { keyPath: "id", autoIncrement: true });
    }
  });
  await new Promise((resolve) => request.addEventListener("success", resolve));
  const transaction = request.result.transaction(["spools", "quotes", "prints"], "readwrite");
  const put = (store: string, record: object) => transaction.objectStore(store).put(record);
  const colors = ["Černá", "Bílá", "Červená", "Modrá", "Zelená", "Šedá"];
  const brands = ["Prusament", "Fiberlogy", "SUNLU", "Spectrum", "Aurapol"];
  for (let id = 1; id <= 300; id++) {
    const [color, brand] = [colors[id % 6], brands[id % 5]];
    const spool = { id, label: `PLA · ${color} · ${brand}`, material: "PLA", color, brand, qty: id % 4 };
    put("spools", { ...spool, net: 1000, left: (id * 37) % 1000, priceCents: 49_900 });
  }
  for (let id = 1; id <= 2000; id++) {
    const createdAt = new Date(id * 1e9).toISOString();
    const job = `Držák ${id % 150}`;
    put("prints", {
      id,
      createdAt,
      job,
      spoolId: id % 300,
      printerId: null,
      pct: 5,
      hours: 1,
      status: "ok",
      reason: "",
    });
    if (id > 1001) continue;
    put("quotes", {
      id,
      createdAt,
      status: "draft",
      job: { job, qty: 1, hours: 1 },
      spool: {},
      cost: { used: 9, total: 9 },
    });
  }
  await new Promise((resolve) => transaction.addEventListener("complete", resolve));
  request.result.close();
}

function typeInto(text: string) {
  const field = document.getElementById("spool-find") as HTMLInputElement;
  field.value = text;
  field.dispatchEvent(new Event("input"));
  // Asking for a size makes the browser lay the page out now.
  return document.body.offsetHeight;
}

/** Done when the card shows it and the page is laid out. */
async function changeStatus(status: string) {
  const picker = () => document.querySelector<HTMLSelectElement>("#quotes-list .quote-status");
  const shown = picker();
  if (shown) shown.value = status;
  shown?.dispatchEvent(new Event("change"));
  while (picker()?.dataset.status !== status) await new Promise(requestAnimationFrame);
  return document.body.offsetHeight;
}

function openTab(name: string) {
  document.querySelector<HTMLElement>(`[data-print-tab=${name}]`)?.click();
  return document.body.offsetHeight;
}

async function openStudio() {
  location.hash = "#settings";
  while (document.body.dataset.activeScreen !== "settings") await new Promise(requestAnimationFrame);
  document.querySelector<HTMLElement>("[data-settings-tab=quotes]")?.click();
  document.getElementById("studio-frame")?.click();
}

function typeOnSheet(text: string) {
  const field = document.querySelector<HTMLInputElement>("#studio-sheet [data-item=unitPrice]");
  if (field) field.value = text;
  field?.dispatchEvent(new Event("input", { bubbles: true }));
  return document.body.offsetHeight;
}
