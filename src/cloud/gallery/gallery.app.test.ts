/*
 * Drives the gallery in real browser pages against a trial server. The first test carries one
 * model through its whole life on three devices: the author's, the moderator's and a stranger's.
 * Its steps build on each other, since each device sees what the others have done on the server.
 * The second replaces the server's answers to control their order and failures, and the third
 * checks only that a replacement picture can be decoded.
 */
import type { Page } from "@playwright/test";
import { inject } from "vitest";
import { publicPart } from "../../../server/cloud/public-models.ts";
import { MODERATION_KEY } from "../../../server/trial-server.ts";
import { add, expect, goTo, makeProject, test } from "../../../tests/app.ts";
import { linkedDevice } from "../../../tests/linked-device.ts";
import { sampleBody } from "../../core/model/body-samples.ts";
import { serializeProject } from "../../core/model/project-document.ts";

const openGallery = async (page: Page) => {
  await goTo(page, "projects");
  await page.locator("#gallery-open").click();
};

test("a model is published, approved, found by somebody else, liked and saved; its author takes it back", async ({
  page,
  openDevice,
}) => {
  // Gives the account an address as its name, so that the form has something to shorten: only the
  // part before the "@" may be suggested as the public name.
  await page.evaluate(() => localStorage.setItem("trelmo-sync-user", "pepa.novak@example.org"));
  await makeProject(page, "Háček na kabát");
  await add(page);
  await page.locator("#header-export").click();
  await page.locator("#gallery-publish-btn").click();
  await expect(page.locator("#gallery-name")).toHaveValue("Háček na kabát");
  await expect(page.locator("#gallery-public-name"), "nobody's address is published by itself").toHaveValue(
    "pepa.novak",
  );
  await page.locator("#gallery-public-name").fill("Dílna U Pepy");
  await page.locator("#gallery-labels").fill("Chodba, háček");
  await expect(page.getByText("Před zveřejněním ho zkontroluje správce.")).toBeVisible();
  const publish = page.locator("#gallery-publish-go");
  // The first press comes before the ownership box is ticked and must only bring the reminder. The
  // second one sends.
  await publish.click();
  await expect(page.locator("#toast")).toHaveText("Potvrď, že model smíš sdílet.");
  await page.locator("#gallery-owned").check();
  // The preview is made in the page and may take a while; publishing waits until it is there.
  await expect(page.locator("#gallery-preview")).toHaveAttribute("src", /^data:image\/jpeg/);
  await publish.click();
  await expect(page.locator("#toast")).toHaveText("Odesláno! Model se v galerii objeví, až ho správce schválí.");

  const moderator = await openDevice();
  await moderator.goto("/sprava");
  await moderator.locator("#moderation-key").fill(MODERATION_KEY);
  await moderator.keyboard.press("Enter");
  // A locator is looked up anew at each use, so this one still finds the row after its status has
  // changed and after the later search.
  const waiting = moderator.locator("#moderation-models > li", { hasText: "Háček na kabát" });
  await waiting.getByText("Zveřejnit").click();
  await expect(waiting).toContainText("✅ zveřejněno");

  const stranger = await openDevice({ storageState: await linkedDevice(inject("app")) });
  await openGallery(stranger);
  // Waiting starts before the typing, because an answer that came in between would be missed.
  const searched = stranger.waitForResponse(/q=chodba/);
  // Neither word is written as it was published: "chodba" has to match the label "Chodba", and
  // "KABAT" the "kabát" in the title, regardless of case and accents.
  await stranger.locator("#gallery-query").fill("chodba KABAT");
  await searched;
  const found = stranger.locator(".gallery-card");
  await expect(found).toHaveText(/^Háček na kabátDílna U Pepy · ♥ 0 · ⬇ 0$/);
  // The width is that of the decoded picture, so it proves that the image was really loaded, not
  // just that its element exists.
  await expect(found.locator("img")).toHaveJSProperty("naturalWidth", 240);
  await found.click();
  await expect(stranger.locator("#gallery-parts")).toHaveText("1 díl");
  const like = stranger.locator("#gallery-like");
  await like.click();
  await expect(like).toHaveText("♥ 1");
  // The same button takes the like back, which empties the heart and returns the count to 0.
  await like.click();
  await expect(like).toHaveText("♡ 0");
  await stranger.locator("#gallery-save").click();
  await expect(stranger.locator("#toast")).toHaveText(
    "„Háček na kabát“ od Dílna U Pepy je v tvých projektech (CC BY).",
  );
  await expect(stranger.locator("#count")).toHaveText("1");

  await moderator.locator("#moderation-query").fill("hacek kabat");
  await moderator.keyboard.press("Enter");
  await waiting.getByText("Skrýt").click();
  await expect(waiting).toContainText("🚫 skryto");
  await openGallery(page);
  await page.locator("#gallery-mine").click();
  // The author still finds the hidden model among their own, with its status on the card, and can
  // remove it from there.
  await page.locator(".gallery-card", { hasText: "🚫 skryto" }).click();
  await page.locator("#gallery-remove").click();
  await page.locator("#confirm-submit").click();
  await expect(page.locator("#gallery-status")).toHaveText(/^Zatím jsi nic nezveřejnil/);
});

test("an old answer never replaces a newer one, and a lost connection can be tried again", async ({ page }) => {
  const model = (id: string) => ({ id, title: id, author: "Jana", likes: 1, downloads: 2, thumb: "/latest.json" });
  let isLost = true;
  // A placeholder until the promise below hands over its `resolve`, which happens at once, while
  // the promise is being created.
  let finishFirst = () => {};
  const first = new Promise<void>((resolve) => {
    finishFirst = resolve;
  });
  await page.route("**/api/gallery?*", async (route) => {
    const search = new URL(route.request().url()).searchParams;
    // The search text followed by the page number: opening the gallery asks for "0", typing asks
    // for "hák0" and the next page for "hák1".
    const key = search.get("q") + (search.get("page") ?? "");
    if (key === "0") await first;
    // Only the first request for the second page is cut off; the repeated one is answered.
    if (key === "hák1" && isLost) {
      isLost = false;
      return route.abort();
    }
    return route.fulfill({ json: { items: [model(key)], more: key === "hák0" } });
  });
  await openGallery(page);
  await page.locator("#gallery-query").fill("hák");
  const cards = page.locator(".gallery-card b");
  await expect(cards).toHaveText(["hák0"]);
  // Released only after "hák0" is on screen, so the opening request is certain to be answered
  // late. If the list accepted it, a card named "0" would join the others and the later check
  // would fail.
  finishFirst();
  await page.locator("#gallery-more").click();
  await expect(page.locator("#gallery-status")).toHaveText("Bez připojení k internetu nebo k serveru.");
  // The button must still be there after the failure and ask for the same page, not for the one
  // after it.
  await page.locator("#gallery-more").click();
  await expect(cards).toHaveText(["hák0", "hák1"]);
  await expect(page.locator("#gallery-more")).toBeHidden();
});

test("a model that has lost its hidden parts has a picture that browsers show", async ({ openDevice }) => {
  // One visible and one hidden body, so that the published model differs from the one that was
  // made.
  const bodies = [sampleBody(), sampleBody({ id: "b", hidden: true })];
  const { thumb } = publicPart({ title: "", project: serializeProject({ name: "", document: { bodies } }), thumb: "" });
  const page = await openDevice();
  // `decode` rejects when the browser cannot read the picture, and that rejection fails the test.
  await page.evaluate(async (src) => Object.assign(new Image(), { src }).decode(), `data:image/jpeg;base64,${thumb}`);
});
