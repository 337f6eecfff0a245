/**
 * Walks once through the built app in WebKit, the engine of Safari and of every iPhone, which the tests don't drive:
 * `npm run walk-in-webkit`. It stops at the first thing that fails.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { startTrialServer } from "../server/trial-server.ts";
import { openWebKit, type WebKitPage } from "./webkit/browser.ts";

/** A reader of PDF files finds its way without the usual table of contents. */
const INVOICE = `%PDF-1.4
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources <</Font <</F 5 0 R>>>>>> endobj
4 0 obj <</Length 74>> stream
BT /F 12 Tf 40 700 Td (Faktura: Prusament PETG 2 ks 649,00 1 298,00) Tj ET
endstream endobj
5 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> endobj
trailer <</Root 1 0 R>>`;

/**
 * The steps share one page and run in the order written, and later ones lean on what earlier ones
 * left: the export needs the box, the printing needs the chosen invoice, and the menu needs the
 * narrow window. Presses and texts are retried until they succeed or patience runs out, so no step
 * has to pause by itself.
 */
const STEPS: Record<string, (page: WebKitPage) => Promise<unknown>> = {
  async "a new account"(page) {
    await page.press("#login-mode");
    await page.type("#login-username", "Dílna");
    await page.type("#login-password", "tři dlouhá slova");
    await page.type("#login-password2", "tři dlouhá slova");
    await page.press("#login-submit");
    await page.text("#recovery-key", /^KX-/);
    // The selector fits every button; the text picks the one whose whole trimmed text equals it.
    await page.press("button", "Mám ho uložený");
  },
  async "a box with a rounded edge"(page) {
    await page.press("[data-new-project]");
    await page.type("#project-name-input", "Krabička");
    await page.press("#name-submit");
    await page.press("#pc-add-toggle");
    await page.press("#pc-add button", "Kvádr");
    await page.press("[data-pc-pick=edge]");
    await page.press("#edge-picker summary");
    // The list may offer buttons or inputs; the first one that is visible and enabled is taken.
    await page.press("#cad-edge-list button, #cad-edge-list input");
    await page.press("#cad-fillet");
    await page.press("#cad-edge-submit");
    await page.text("#toast", /^Hrany zaobleny\.$/);
  },
  async "its export"(page) {
    await page.press("#header-export");
    await page.text("#export-checks", /v pořádku/);
    await page.press("#export-3mf");
    await page.text("#toast", /3MF/);
  },
  async "a PDF invoice"(page) {
    // The field is given a path, not the bytes, so the folder has to stay until the result has
    // been read.
    const folder = mkdtempSync(join(tmpdir(), "zelvorn-invoice-"));
    try {
      const file = join(folder, "faktura.pdf");
      writeFileSync(file, INVOICE);
      await page.run(() => location.assign("#inbox"));
      // Giving a file looks for its field once, without retrying, so the screen must have finished
      // loading first.
      await page.text("#inbox-screen:not([aria-busy]) h1");
      await page.give("#inbox-file", file);
      await page.text("#inbox-result-body .read-item", /2 ks · 649,00 Kč/);
    } finally {
      rmSync(folder, { recursive: true });
    }
  },
  async "a price with its currency"(page) {
    await page.run(() => location.assign("#settings"));
    await page.press("[data-settings-tab=printers]");
    await page.type("#profile-form [name=labor]", "Kč 499");
    // Typing clears the field first, so what is read back comes from "Kč 499" alone. A missing
    // field yields no value and fails as well.
    const price = await page.run(() => document.querySelector<HTMLInputElement>("#profile-form [name=labor]")?.value);
    if (price !== "499") throw new Error(`"Kč 499" is taken for "${price}".`);
  },
  async "an invoice on a phone"(page) {
    await page.resize(400, 800);
    await page.run(() => location.assign("#settings"));
    await page.press("[data-settings-tab=quotes]");
    await page.press("#studio-gallery [value=invoice]");
    await page.text("#studio-status", /Faktura/);
    // Content wider than its stage counts as hidden: 620 px within 400 px gives 220, and the step
    // fails.
    const hidden = await page.run(() => {
      const { scrollWidth = 0, clientWidth = 0 } = document.getElementById("studio-stage") ?? {};
      return scrollWidth - clientWidth;
    });
    if (hidden > 0) throw new Error(`${hidden} px of the sheet are out of sight.`);
  },
  async "its printing"(page) {
    // No window opens once something was waited for; the invoice would become a file.
    await page.press("#studio-print");
    await page.text("#studio-status", /Otevřen náhled/);
  },
  async "a phone's menu"(page) {
    await page.run(() => location.assign("#editor"));
    await page.press("#mobile-menu");
    await page.text("#workspace-project-actions", /Přejmenovat projekt/);
    // The function runs inside the page and can't use variables from here, so it returns a plain
    // number. A menu of 600 px in a view 800 px high gives 0.75, which is above the limit.
    const share = await page.run(() => {
      const menu = document.getElementById("workspace-project-actions");
      return (menu?.offsetHeight ?? 0) / innerHeight;
    });
    if (share > 0.7) throw new Error(`The menu takes ${Math.round(share * 100)} % of the window's height.`);
  },
};

const server = await startTrialServer(join(import.meta.dirname, "../dist/app"));
try {
  const page = await openWebKit();
  try {
    await page.open(server.address);
    // Storage belongs to the address, so the app must be open before the language is saved. The
    // second opening starts it in Czech, which the steps' texts expect.
    await page.run(() => localStorage.setItem("trelmo-lang", "cs"));
    await page.open(server.address);
    for (const [name, walk] of Object.entries(STEPS)) {
      await walk(page);
      console.log(`✓ ${name}`);
    }
  } finally {
    await page.close();
  }
} finally {
  await server.close();
}
