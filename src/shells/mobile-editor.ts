/**
 * The phone workspace, which is the editor's form in every window but a PC's: the model fills the screen, one sheet with
 * one group of controls opens on demand, and the bars at the edges can be put away. It owns no editing logic.
 */
import "./mobile-editor.css";
import { button, byId } from "../core/platform/elements.ts";
import { on } from "../core/platform/page-events.ts";

type Panel = "create" | "select" | "objects" | "edit";

const TITLES = new Map<string, string>([
  ["create", "Přidat do projektu"],
  ["select", "Co chceš vybrat?"],
  ["objects", "Díly v projektu"],
  ["edit", "Upravit díl"],
]);
const isPanel = (name: string | undefined): name is Panel => TITLES.has(name ?? "");

/** Windows that are small in a hand; the rail opens there by itself at the first selection. */
const COMPACT = "(max-width: 650px), (pointer: coarse) and (max-height: 500px)";

export function setupMobileEditor(): void {
  const compact = matchMedia(COMPACT);
  const groups = [...byId("mobile-sheet").querySelectorAll<HTMLElement>("[data-mobile-group]")];
  const choices = [...byId("mobile-toolbar").querySelectorAll<HTMLButtonElement>("[data-mobile-panel]")];
  const viewMenu = byId("view-menu", HTMLDetailsElement);

  let panel: Panel = "create";
  let isActive = false;
  const isOpen = { sheet: false, bars: false, rail: false };
  /** Once a visit is enough: who closes the rail wants it closed. */
  let railHasOpened = false;

  function show(next: Panel, open = true): void {
    panel = next;
    isOpen.sheet = open;
    if (open) isOpen.bars = true;
    update();
    byId("mobile-sheet").scrollTop = 0;
  }

  function update(): void {
    const { body } = document;
    body.dataset.mobilePanel = panel;
    body.classList.toggle("mobile-sheet-open", isOpen.sheet);
    body.classList.toggle("workshop-bottom-open", isOpen.bars);
    byId("workshop-left-tools").classList.toggle("closed", !isOpen.rail);
    byId("workshop-left-actions").classList.toggle("rail-open", isOpen.rail);
    const title = TITLES.get(panel) ?? "";
    byId("sheet-title").textContent = title;
    label("mobile-sheet-toggle", isOpen.sheet, isOpen.sheet ? `Zavřít: ${title}` : `Otevřít: ${title}`);
    label("workshop-left-toggle", isOpen.rail, isOpen.rail ? "Zasunout levou lištu" : "Vysunout levou lištu");
    byId("workshop-left-toggle").textContent = isOpen.rail ? "‹" : "›";
    label("workshop-bottom-toggle", isOpen.bars, isOpen.bars ? "Skrýt spodní nástroje" : "Zobrazit spodní nástroje");
    byId("workshop-bottom-toggle").textContent = isOpen.bars ? "Skrýt" : "Nástroje";
    for (const choice of choices) {
      choice.ariaPressed = String(isOpen.sheet && choice.dataset.mobilePanel === panel);
    }
    for (const group of groups) group.classList.toggle("mobile-panel-hidden", group.dataset.mobileGroup !== panel);
  }

  /** Every visit starts from the same view: the model alone, with the toolbar below it. */
  function follow(): void {
    const { classList } = document.body;
    const isVisible = !byId("editor-screen").hidden && !byId("editor-content").hidden;
    for (const name of ["workspace-editor", "selection-workspace"]) classList.toggle(name, isVisible);
    classList.toggle("mobile-editor", isVisible && compact.matches);
    if (isVisible && !isActive) {
      Object.assign(isOpen, { sheet: false, bars: true, rail: false });
      railHasOpened = false;
      panel = "create";
      update();
    }
    if (!isVisible) viewMenu.open = false;
    isActive = isVisible;
  }

  function press(id: string, act: () => void): void {
    button(id).onclick = () => {
      act();
      update();
    };
  }
  for (const choice of choices) {
    choice.onclick = () => {
      if (isPanel(choice.dataset.mobilePanel)) show(choice.dataset.mobilePanel);
    };
  }
  press("mobile-sheet-toggle", () => {
    isOpen.sheet = !isOpen.sheet;
  });
  press("workshop-bottom-toggle", () => {
    isOpen.bars = !isOpen.bars;
    if (!isOpen.bars) isOpen.sheet = false;
  });
  press("workshop-left-toggle", () => {
    isOpen.rail = !isOpen.rail;
  });
  button("selection-chip").addEventListener("click", () => show("edit"));

  // A part that was chosen or is being picked on must not disappear behind the sheet.
  on("trelmo:mobile-panel", ({ panel: wanted, open }) => {
    if (wanted === "edit") show(open === false ? panel : "edit", false);
    else if (wanted === "tools") show("select", open === true);
    else if (isPanel(wanted)) show(wanted, open !== false);
    else if (open !== undefined) show(panel, open);
  });
  on("trelmo:edit-dimension", () => show("edit"));
  on("trelmo:selection", ({ body }) => {
    if (!body || isOpen.rail || railHasOpened || !compact.matches) return;
    isOpen.rail = railHasOpened = true;
    update();
  });

  document.addEventListener("pointerdown", ({ target }) => {
    if (!viewMenu.contains(target as Node)) viewMenu.open = false;
  });
  viewMenu.addEventListener("click", ({ target }) => {
    // The cameras act once; the switches are often pressed in a row.
    const pressed = (target as Element).closest("button");
    if (pressed && pressed.ariaPressed === null) viewMenu.open = false;
  });
  document.addEventListener("keydown", ({ key }) => {
    const isPhone = isActive && !document.documentElement.classList.contains("pc");
    if (key !== "Escape" || !isPhone || document.querySelector("dialog[open], :popover-open")) return;
    const layer = (["sheet", "bars", "rail"] as const).find((name) => isOpen[name]);
    if (layer) isOpen[layer] = false;
    update();
  });
  for (const id of ["editor-screen", "editor-content"]) {
    new MutationObserver(follow).observe(byId(id), { attributeFilter: ["hidden"] });
  }
  compact.addEventListener("change", follow);
  update();
  follow();
}

function label(id: string, isExpanded: boolean, text: string): void {
  const control = byId(id);
  control.ariaExpanded = String(isExpanded);
  control.ariaLabel = text;
}
