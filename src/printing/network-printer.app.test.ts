import { add, expect, makeProject, test } from "../../tests/app.ts";

test("G-code goes to the printer in the network, whose key no script can read from the settings", async ({ page }) => {
  await page.evaluate(() => {
    const link = { kind: "octoprint", url: "printer.test", key: "tajny-klic", start: true };
    localStorage.setItem("trelmo-printer-link", JSON.stringify(link));
  });
  await page.reload();
  await makeProject(page, "Držák");
  await add(page);
  const sent: { address: string; key: string | undefined; body: string }[] = [];
  await page.route("http://printer.test/**", async (route) => {
    const request = route.request();
    const body = request.postData() ?? "";
    sent.push({ address: request.url(), key: request.headers()["x-api-key"], body });
    await route.fulfill({ status: sent.length > 1 ? 201 : 409, headers: { "access-control-allow-origin": "*" } });
  });
  const opener = page.locator("#header-print");
  const send = page.getByRole("button", { name: "📤 Poslat do tiskárny" });
  const key = page.getByLabel("API klíč");
  const toast = page.locator("#toast");

  await opener.click();
  await expect(key).toHaveValue("tajny-klic");
  await send.click();
  await expect(toast).toHaveText(/^Vyber typ tiskárny a zadej její adresu/);
  await page.locator("#print-link-url").fill("http://printer.test//");
  // A browser that gets no leave from the printer keeps its answer to itself.
  const headers = { "access-control-allow-origin": "http://elsewhere.test" };
  await page.route("http://printer.test/**", (route) => route.fulfill({ headers }), { times: 2 });
  await send.click();
  const fault = page.locator("#print-send-fault");
  await expect(fault).toHaveText(/^Tiskárna odpovídá, ale prohlížeč její odpověď téhle stránce nepředá/);
  await page.route("http://printer.test/**", (route) => route.abort(), { times: 2 });
  await send.click();
  await expect(fault).toHaveText(/^Od tiskárny nepřišla odpověď/);
  await send.click();
  await expect(toast).toHaveText("Tiskárna odpověděla HTTP 409.");
  // What the dialog promises is what the printer's G-code says.
  const estimate = page.locator("#print-estimate");
  await expect(estimate).toContainText("Podle G-code:");
  const [, minutes, grams] = /(\d+)m · ([\d.]+) g/.exec(await estimate.innerText()) ?? [];
  await send.click();
  await expect(toast).toHaveText("Odesláno – tisk se spouští.");
  await expect(page.locator("#print-dialog")).toBeHidden();
  expect(sent[1]).toMatchObject({ address: "http://printer.test/api/files/local", key: "tajny-klic" });
  const figures = [`filament used [g] = ${grams}`, `estimated printing time (normal mode) = ${minutes}m`];
  for (const part of ['filename="Držák.gcode"', "; model = Držák", "; material = PLA", 'name="select"', ...figures]) {
    expect(sent[1]?.body).toContain(part);
  }

  // A ball of 40 mm has no corners that could reach beyond this round bed.
  await page.evaluate(() => {
    const printer = { id: 1, name: "Kulatá", bedX: 50, bedY: 50, bedZ: 120, isDelta: true };
    localStorage.setItem("trelmo-active-printer", JSON.stringify(printer));
  });
  await makeProject(page, "Míč");
  await add(page, "Koule");
  await opener.click();
  await send.click();
  const doubt = page.getByRole("dialog", { name: "Tisk se nemusí povést" });
  await expect(doubt).toContainText("skoro nemá na čem stát");
  await doubt.getByRole("button", { name: "Poslat přesto" }).click();
  await expect(page.locator("#print-dialog")).toBeHidden();
  expect(sent).toHaveLength(3);

  // Somebody has chosen another default printer on their own device: the address is still that of the first one.
  await opener.click();
  const other = "G-code je pro tiskárnu Velká, tahle adresa ale dosud patřila tiskárně Kulatá.";
  for (const [id, name, nozzle, url, question] of [
    [2, "Velká", 0.4, "http://printer.test", other],
    [2, "Velká", 0.4, "HTTP://Printer.test/", "patřila tiskárně Kulatá."],
    [3, "Kulatá", 0.6, "http://printer.test", "patřila tiskárně Kulatá."],
    [1, "Renamed", 0.6, "http://printer.test", "skoro nemá na čem stát"],
  ] as const) {
    await page.evaluate((printer) => localStorage.setItem("trelmo-active-printer", JSON.stringify(printer)), {
      id,
      name,
      nozzle,
      bedX: 50,
      bedY: 50,
      bedZ: 120,
      isDelta: true,
    });
    await page.locator("#print-link-url").fill(url);
    await send.click();
    await expect(doubt).toContainText(question);
    await doubt.getByRole("button", { name: "Zrušit" }).click();
    await expect(send).toBeEnabled();
  }
  // What an earlier version sent to was noted without an id. A printer whose nozzle was changed since is the same one.
  await page.evaluate(() => {
    const printer = { name: "Kulatá", nozzle: 0.4, bedX: 50, bedY: 50, bedZ: 120 };
    localStorage.setItem("trelmo-printer-at", JSON.stringify({ "http://printer.test": printer }));
    const now = { ...printer, id: 3, nozzle: 0.6, isDelta: true };
    localStorage.setItem("trelmo-active-printer", JSON.stringify(now));
  });
  await send.click();
  await expect(doubt).toContainText("skoro nemá na čem stát");
  await doubt.getByRole("button", { name: "Zrušit" }).click();
  expect(sent).toHaveLength(3);
  await page.keyboard.press("Escape");

  // A part of 40 mm hangs over this bed, however it is turned.
  await page.evaluate(() => {
    const printer = { name: "Malá", bedX: 30, bedY: 120, bedZ: 120 };
    localStorage.setItem("trelmo-active-printer", JSON.stringify(printer));
  });
  await opener.click();
  await send.click();
  const question = page.getByRole("dialog", { name: "Model se na podložku nevejde" });
  await expect(question).toContainText("Přesahuje podložku Malá");
  await question.getByRole("button", { name: "Zrušit" }).click();
  await expect(send).toBeEnabled();
  expect(sent).toHaveLength(3);

  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain("tajny-klic");
  await page.reload();
  await opener.click();
  await expect(key).toHaveValue("tajny-klic");
  await expect(page.locator("#print-link-kind")).toHaveValue("octoprint");
});
