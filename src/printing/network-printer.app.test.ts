import type { Page } from "@playwright/test";
import { expect, makeProject, test } from "../../tests/app.ts";
import type * as Engines from "../../tests/engines.ts";

/** Opens the print dialog with a slicer that always gives the same G-code. */
async function openWithSlicer(page: Page) {
  await page.locator("#header-print").click();
  const engines = await page.evaluateHandle<typeof Engines>('import("/engines.js")');
  await engines.evaluate(({ setupNetworkPrinter }) => {
    const say = (text: string) => {
      document.title = text;
    };
    const host = {
      getProject: () => ({ name: "Držák" }),
      toast: say,
      run: (task: () => Promise<void>) => task().catch((error: Error) => say(error.message)),
      slice: async (options: object) => ({ gcode: JSON.stringify(options) }),
    } as unknown as Parameters<typeof setupNetworkPrinter>[0];
    const material = document.querySelector<HTMLSelectElement>("#print-material")!;
    setupNetworkPrinter(host, material, () => document.querySelector<HTMLDialogElement>("#print-dialog")!.close());
  });
}

test("G-code goes to the printer in the network, whose key no script can read from the settings", async ({ page }) => {
  await makeProject(page, "Držák");
  await page.evaluate(() => {
    const link = { kind: "octoprint", url: "printer.test", key: "tajny-klic", start: true };
    localStorage.setItem("trelmo-printer-link", JSON.stringify(link));
  });
  const sent: { address: string; key: string | undefined; body: string }[] = [];
  await page.route("http://printer.test/**", async (route) => {
    const request = route.request();
    const body = request.postData() ?? "";
    sent.push({ address: request.url(), key: request.headers()["x-api-key"], body });
    await route.fulfill({ status: sent.length > 1 ? 201 : 409, headers: { "access-control-allow-origin": "*" } });
  });
  const send = page.getByRole("button", { name: "📤 Poslat do tiskárny" });
  const key = page.getByLabel("API klíč");

  await openWithSlicer(page);
  await expect(key).toHaveValue("tajny-klic");
  await send.click();
  await expect(page).toHaveTitle(/^Vyber typ tiskárny a zadej její adresu/);
  await page.getByLabel("Adresa", { exact: true }).fill("http://printer.test//");
  await send.click();
  await expect(page).toHaveTitle("Tiskárna odpověděla HTTP 409.");
  await send.click();
  await expect(page).toHaveTitle("Odesláno – tisk se spouští.");
  await expect(page.locator("#print-dialog")).toBeHidden();
  expect(sent[1]).toMatchObject({ address: "http://printer.test/api/files/local", key: "tajny-klic" });
  for (const part of ['filename="Držák.gcode"', '"material":"PLA"', '"bedX":255', 'name="select"'])
    expect(sent[1]?.body).toContain(part);

  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain("tajny-klic");
  await page.reload();
  await openWithSlicer(page);
  await expect(key).toHaveValue("tajny-klic");
  await expect(page.locator("#print-link-kind")).toHaveValue("octoprint");
});
