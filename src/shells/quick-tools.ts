/**
 * The quick-tool shelf at the model's right edge: a hole, a cut, the brushes, and the tools that the person has pinned.
 * What it shows is worked out whenever it opens.
 */
import "./quick-tools.css";
import { COMMANDS, wordsIn } from "../core/platform/command-table.ts";
import { isDefined, showButton } from "../core/platform/commands.ts";
import { button, byId, make } from "../core/platform/elements.ts";
import type { Editor } from "../editor/editor-interface.ts";
import type { SculptTool } from "../editor/tools-interface.ts";
import { followChoice, loadChoice, MAXIMUM, QUICK_TOOLS, storeChoice } from "./quick-tools-choice.ts";
import { createShelfOptions } from "./quick-tools-options.ts";

/** `all` and `edit` are the drawer: the pinned tools, and the choice of them. */
type View = "closed" | "fan" | "sculpt" | "all" | "edit";

export function setupQuickTools(editor: Editor): void {
  const openSculpt = editor.available && editor.openSculpt;
  if (!openSculpt) return;
  const shelf = byId("quick-tools");
  const toggle = button("quick-tools-toggle");
  const brushToggle = button("quick-sculpt-toggle");
  const brushMenu = byId("quick-sculpt-menu");
  const brushes = [...brushMenu.querySelectorAll("button")];
  const fan = byId("quick-tools-fan");
  const hole = button("quick-hole");
  const favoriteList = fan.querySelector(".quick-tools-favorites")!;
  const all = fan.querySelector<HTMLElement>(".quick-tools-all")!;
  const drawer = byId("quick-tools-drawer");
  const pinnedList = drawer.querySelector<HTMLElement>(".quick-tools-list")!;
  const options = byId("quick-tools-options");
  const customize = drawer.querySelector<HTMLElement>(".quick-tools-customize")!;

  let choice = loadChoice();
  let view: View = "closed";

  function show(next: View, moveFocus = false): void {
    view = next;
    if (view !== "closed") render();
    fan.hidden = view !== "fan";
    brushMenu.hidden = view !== "sculpt";
    drawer.hidden = view !== "all" && view !== "edit";
    pinnedList.hidden = view === "edit";
    options.hidden = view !== "edit";
    toggle.ariaExpanded = String(!fan.hidden || !drawer.hidden);
    brushToggle.ariaExpanded = String(!brushMenu.hidden);
    customize.ariaExpanded = String(!options.hidden);
    customize.textContent = view === "edit" ? "Hotovo" : "Upravit zkratky";
    if (!moveFocus) return;
    const box = options.querySelector("input");
    ({ closed: toggle, fan: hole, sculpt: brushes[0], all: customize, edit: box })[view]?.focus({
      preventScroll: true,
    });
  }

  function shortcut(id: string): HTMLButtonElement {
    const command = QUICK_TOOLS.get(id)!;
    const control = make("button", "quick-tools-action");
    const sign = make("span", "quick-tools-icon", COMMANDS[command].sign);
    sign.ariaHidden = "true";
    Object.assign(control.dataset, { quickTool: id, command });
    control.append(sign, wordsIn("shelf", command));
    showButton(control);
    return control;
  }

  const drawOptions = createShelfOptions(options, (next) => {
    choice = next;
    storeChoice(choice);
    render();
  });

  function render(): void {
    // A tool that isn't there yet keeps its place in the choice and is not shown.
    const available = [...QUICK_TOOLS.keys()].filter((id) => isDefined(QUICK_TOOLS.get(id)!));
    const pinned = choice.pinned.filter((id) => available.includes(id));
    favoriteList.replaceChildren(...pinned.filter((id) => choice.favorites.includes(id)).map(shortcut));
    pinnedList.replaceChildren(...pinned.map(shortcut));
    all.textContent = choice.pinned.length === MAXIMUM ? `Všech ${MAXIMUM}` : "Všechny zkratky";
    drawOptions(choice, available);
    lock();
  }

  function lock({ body, busy } = editor.state()): void {
    brushToggle.disabled = busy;
    for (const brush of brushes) brush.disabled = busy || !body;
  }

  toggle.onclick = () => show(view === "closed" ? "fan" : "closed");
  brushToggle.onclick = () => show(view === "sculpt" ? "closed" : "sculpt");
  all.onclick = () => show("all", true);
  customize.onclick = () => show(view === "edit" ? "all" : "edit", true);
  // The shelf is out of the way before its tool begins.
  shelf.addEventListener("click", ({ target }) => {
    const tool = (target as Element).closest<HTMLElement>("[data-command], [data-brush]");
    if (!tool) return;
    show("closed", true);
    if (tool.dataset.brush) openSculpt(tool.dataset.brush as SculptTool);
  });

  document.addEventListener("pointerdown", ({ target }) => {
    if (view !== "closed" && !shelf.contains(target as Node)) show("closed");
  });
  // Before all others: the phone workspace puts away a layer of its own with the same key.
  document.addEventListener(
    "keydown",
    (event) => {
      if (event.key !== "Escape" || view === "closed") return;
      event.stopImmediatePropagation();
      show("closed", true);
    },
    { capture: true },
  );
  // The window may become a PC's, or the editor may be left by the keyboard.
  new MutationObserver(() => {
    if (view !== "closed" && !shelf.checkVisibility()) show("closed");
  }).observe(document.body, { attributeFilter: ["class"] });

  editor.follow(lock);
  followChoice((chosen) => {
    choice = chosen;
    render();
  });
  shelf.hidden = false;
  show("closed");
}
