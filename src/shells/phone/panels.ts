/** What is open around the model: the sheet with one group of controls, the bars below, the rail at the left. */
import { commandsChanged } from "../../core/platform/commands.ts";
import { button, byId } from "../../core/platform/elements.ts";
import { isInSight } from "../../core/platform/in-sight.ts";
import { isPcShell } from "../../core/platform/pc-layout.ts";

type Panel = "create" | "select" | "objects" | "edit";

const titles = new Map<string, string>([
  ["create", "Přidat do projektu"],
  ["select", "Co chceš vybrat?"],
  ["objects", "Díly v projektu"],
  ["edit", "Upravit díl"],
]);
export const isPanel = (name: string | undefined): name is Panel => titles.has(name ?? "");

export interface Panels {
  /** Turns the sheet to a group, opened unless told otherwise. */
  show(panel: Panel, open?: boolean): void;
  current(): Panel;
  isOpen(layer: Layer): boolean;
  open(layer: Layer): void;
  close(layer: Layer): void;
  /** The group with the selected part's properties is called after the task that it shows. */
  nameEdit(title: string): void;
  /** The model alone, with the toolbar below it. */
  reset(): void;
}

/** In the order in which Escape closes them. */
const LAYERS = ["sheet", "bars", "rail"] as const;
type Layer = (typeof LAYERS)[number];

export function setupPanels(changed: () => void): Panels {
  const groups = [...byId("mobile-sheet").querySelectorAll<HTMLElement>("[data-mobile-group]")];
  const choices = [...byId("mobile-toolbar").querySelectorAll<HTMLButtonElement>("[data-mobile-panel]")];
  let panel: Panel = "create";
  const isOpen = { sheet: false, bars: false, rail: false };

  function set(layer: Layer, open: boolean): void {
    if (open && layer === "sheet" && isInSight("edgeTask")) return;
    isOpen[layer] = open;
    if (layer === "sheet" && open) isOpen.bars = true;
    if (layer === "bars" && !open) isOpen.sheet = false;
    update();
  }

  function show(next: Panel, open = true): void {
    if (open && isInSight("edgeTask")) return;
    panel = next;
    set("sheet", open);
    // Scrolling lays the page out, which a selection with a closed sheet need not wait for.
    if (open) byId("mobile-sheet").scrollTop = 0;
  }

  function update(): void {
    const { body } = document;
    body.dataset.mobilePanel = panel;
    body.classList.toggle("mobile-sheet-open", isOpen.sheet);
    body.classList.toggle("workshop-bottom-open", isOpen.bars);
    byId("workshop-left-tools").classList.toggle("closed", !isOpen.rail);
    byId("workshop-left-actions").classList.toggle("rail-open", isOpen.rail);
    const title = titles.get(panel) ?? "";
    byId("sheet-title").textContent = title;
    label("mobile-sheet-toggle", isOpen.sheet, isOpen.sheet ? `Zavřít: ${title}` : `Otevřít: ${title}`);
    label("workshop-left-toggle", isOpen.rail, isOpen.rail ? "Zasunout levou lištu" : "Vysunout levou lištu");
    byId("workshop-left-toggle").textContent = isOpen.rail ? "‹" : "›";
    label("workshop-bottom-toggle", isOpen.bars, isOpen.bars ? "Skrýt spodní nástroje" : "Zobrazit spodní nástroje");
    byId("workshop-bottom-toggle").textContent = isOpen.bars ? "Skrýt" : "Nástroje";
    for (const choice of choices) {
      const isShown = isOpen.sheet && choice.dataset.mobilePanel === panel;
      choice.ariaPressed = String(isShown);
      choice.classList.toggle("active", isShown);
    }
    for (const group of groups) group.classList.toggle("mobile-panel-hidden", group.dataset.mobileGroup !== panel);
    changed();
    commandsChanged();
  }

  for (const choice of choices) {
    choice.onclick = () => {
      if (isPanel(choice.dataset.mobilePanel)) show(choice.dataset.mobilePanel);
    };
  }
  const toggles = { "mobile-sheet-toggle": "sheet", "workshop-bottom-toggle": "bars", "workshop-left-toggle": "rail" };
  for (const [id, layer] of Object.entries(toggles) as [string, Layer][]) {
    button(id).onclick = () => set(layer, !isOpen[layer]);
  }
  document.addEventListener("keydown", ({ key }) => {
    const isHere = isInSight("design") && !isPcShell();
    if (key !== "Escape" || !isHere || document.querySelector("dialog[open], :popover-open")) return;
    const layer = LAYERS.find((name) => isOpen[name]);
    if (!layer) return;
    isOpen[layer] = false;
    update();
  });

  return {
    show,
    current: () => panel,
    isOpen: (layer) => isOpen[layer],
    open: (layer) => set(layer, true),
    close: (layer) => set(layer, false),
    nameEdit: (title) => titles.set("edit", title),
    reset() {
      Object.assign(isOpen, { sheet: false, bars: true, rail: false });
      panel = "create";
      update();
    },
  };
}

function label(id: string, isExpanded: boolean, text: string): void {
  const control = byId(id);
  control.ariaExpanded = String(isExpanded);
  control.ariaLabel = text;
}
