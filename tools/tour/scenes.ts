/** What the tour shows. Controls are found by their names in the page, places on the model by their share of the 3D view. */
import type { Film, Spot } from "./film.ts";

async function onModel({ page }: Film, x: number, y: number): Promise<Spot> {
  const view = (await page.locator("#viewport").boundingBox())!;
  return { x: view.x + x * view.width, y: view.y + y * view.height };
}

async function newProject(film: Film): Promise<void> {
  const { page } = film;
  film.say("Založ projekt", "Create a project");
  await film.hold(1.2);
  await film.click(page.locator("[data-new-project]").first(), 0.8);
  await film.type("Držák");
  await film.click(page.locator("#name-submit"));
  await page.locator("#editor-content").waitFor();
  await page.waitForTimeout(500);
}

/** The exact kernel may need a while, which nobody wants to watch. */
const computed = ({ page }: Film) =>
  page.waitForFunction(() => document.getElementById("cad-status")?.dataset.state === "ready");

async function lookAround(film: Film): Promise<void> {
  film.say("Prohlédni si díl ze všech stran", "Look at the part from all sides");
  await film.drag(await onModel(film, 0.12, 0.82), await onModel(film, 0.6, 0.88), 2.4);
  await film.drag(await onModel(film, 0.6, 0.92), await onModel(film, 0.12, 0.88), 2.4);
}

async function print(film: Film): Promise<void> {
  const { page } = film;
  film.say("Zkontroluj ho a pošli do tisku", "Check it and send it to the printer");
  await film.click(page.locator("#header-print"));
  await film.hold(3);
  await film.click(page.locator("#print-dialog [data-close-dialog]").first());
  film.say("Hotovo. Teď ty!", "Done. Now it's your turn!");
  await film.hold(3);
}

export async function pcScenes(film: Film): Promise<void> {
  const { page } = film;
  await newProject(film);

  film.say("Přidej díl", "Add a part");
  await film.click(page.locator("#pc-add-toggle"), 0.8);
  await film.click(page.locator("#pc-add [data-add=box]"));
  await film.hold(0.9);
  film.say("Rozměry přepíšeš vpravo", "Change its dimensions on the right");
  await film.click(page.locator("#dimensions input").nth(1), 0.9, 3);
  await film.type("30");
  await page.keyboard.press("Enter");
  await film.hold(0.8);

  film.say("Dvojklikem vyber plochu a udělej díru", "Double-click a face and make a hole");
  await film.click(await onModel(film, 0.42, 0.62), 0.9, 2);
  await page.waitForFunction(() => Boolean((document.getElementById("cad-faces") as HTMLSelectElement).value));
  await film.hold(0.5);
  await film.click(page.locator("#cad-hole-face"), 0.8);
  await film.hold(0.5);
  await film.click(page.locator("dialog[open] footer .primary"), 0.8);
  await computed(film);
  await film.hold(0.9);

  film.say("Zaobli hranu", "Round an edge");
  await film.click(page.locator("#pc-pickbar").getByText("Hrana"));
  await film.click(await onModel(film, 0.5, 0.66), 0.8);
  await film.click(page.locator("#cad-fillet"), 0.8);
  await film.type("6");
  await film.click(page.locator("#cad-edge-dialog .primary"));
  await computed(film);
  await film.hold(0.4);

  await lookAround(film);
  await print(film);
}

export async function phoneScenes(film: Film): Promise<void> {
  const { page } = film;
  async function pick(mode: string) {
    const choice = page.locator(`#cad-panel [data-pick-mode=${mode}]`);
    // The sheet has closed when it gave way to the model.
    if (!(await choice.isVisible())) await film.click(page.locator("[data-mobile-panel=select]").last(), 0.8);
    await film.click(choice);
  }
  await newProject(film);

  film.say("Přidej díl", "Add a part");
  await film.click(page.locator("[data-mobile-panel=create]").last(), 0.8);
  await film.click(page.locator("#mobile-sheet [data-add=box]"));
  await film.hold(1.1);

  film.say("Vyber plochu a udělej díru", "Pick a face and make a hole");
  await pick("face");
  await computed(film);
  await film.click(await onModel(film, 0.4, 0.62), 0.8);
  await film.hold(0.4);
  await film.click(page.locator("#cad-hole-face"));
  await film.hold(0.9);
  await film.click(page.locator("dialog[open] footer .primary"));
  await computed(film);
  await film.hold(0.9);

  film.say("Zaobli hranu", "Round an edge");
  await pick("edge");
  await film.click(await onModel(film, 0.5, 0.7), 0.8);
  await film.click(page.locator("#cad-fillet"));
  await film.click(page.locator("#cad-radius"));
  await page.locator("#cad-radius").selectText();
  await film.type("6");
  await film.hold(0.4);
  await film.click(page.locator("#cad-edge-dialog .primary"), 0.8);
  await computed(film);

  await lookAround(film);
  await print(film);
}
