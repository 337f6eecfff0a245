/** The list in which the person chooses what stands on the shelf, in which order, and what the fan shows. */
import { wordsIn } from "../core/platform/command-table.ts";
import { make } from "../core/platform/elements.ts";
import {
  MAXIMUM,
  MAXIMUM_FAVORITES,
  QUICK_TOOLS,
  type ShelfChoice,
  swapPinned,
  toggleFavorite,
  togglePinned,
} from "./quick-tools-choice.ts";

/** `change` takes the new choice and draws the list anew, in which the same control then has the focus. */
export function createShelfOptions(list: HTMLElement, change: (choice: ShelfChoice) => void) {
  function changeFrom(control: HTMLElement, choice: ShelfChoice): void {
    const { tool, option } = control.dataset;
    change(choice);
    const controls = [...list.querySelectorAll<HTMLButtonElement | HTMLInputElement>(`[data-tool="${tool}"]`)];
    const same = controls.find(({ dataset, disabled }) => dataset.option === option && !disabled);
    (same ?? controls[0])?.focus({ preventScroll: true });
  }

  /** `available` are the tools to choose from, in the order in which those that are not pinned are offered. */
  return (choice: ShelfChoice, available: readonly string[]): void => {
    const { pinned, favorites } = choice;
    const shown = pinned.filter((id) => available.includes(id));

    function action(tool: string, option: string, label: string, next: ShelfChoice | undefined): HTMLButtonElement {
      const control = make("button", "icon quiet", option);
      Object.assign(control.dataset, { tool, option });
      control.ariaLabel = control.title = label;
      control.disabled = !next;
      control.onclick = () => next && changeFrom(control, next);
      return control;
    }

    function row(id: string): HTMLElement {
      const name = wordsIn("shelf", QUICK_TOOLS.get(id)!);
      const isPinned = pinned.includes(id);
      const box = make("input");
      box.type = "checkbox";
      box.dataset.tool = id;
      box.checked = isPinned;
      box.disabled = !isPinned && pinned.length >= MAXIMUM;
      box.onchange = () => changeFrom(box, togglePinned(choice, id));
      const label = make("label", "check");
      label.append(box, name);
      const line = make("div", "quick-tools-option");
      line.append(label);
      if (!isPinned) return line;

      const isFavorite = favorites.includes(id);
      const hasRoom = isFavorite || favorites.length < MAXIMUM_FAVORITES;
      const star = action(
        id,
        isFavorite ? "★" : "☆",
        `${name} ve vějíři`,
        hasRoom ? toggleFavorite(choice, id) : undefined,
      );
      star.dataset.option = "star";
      star.ariaPressed = String(isFavorite);
      // It changes places with the next tool that is shown, or an arrow would seem to do nothing.
      const place = shown.indexOf(id);
      const moved = (other: string | undefined) => (other ? swapPinned(choice, id, other) : undefined);
      line.append(
        star,
        action(id, "↑", `${name} nahoru`, moved(shown[place - 1])),
        action(id, "↓", `${name} dolů`, moved(shown[place + 1])),
      );
      return line;
    }

    const count = `${pinned.length}/${MAXIMUM} zkratek · ${favorites.length}/${MAXIMUM_FAVORITES} oblíbených`;
    const others = available.filter((id) => !pinned.includes(id));
    list.replaceChildren(make("p", "quick-tools-count", count), ...[...shown, ...others].map(row));
  };
}
