import { byId } from "../../core/platform/elements.ts";
import type { ClientPoint } from "../scene/rays.ts";

interface Choice {
  readonly label: string;
  /** The user's own words are never translated. */
  readonly isName?: boolean;
  choose(): void;
}

/** Asks what was meant, where the finger was, when several things lie under it. */
export interface ChoiceList {
  show(at: ClientPoint, choices: readonly Choice[], question?: string): void;
  hide(): void;
}

export function setupChoiceList(): ChoiceList {
  const list = byId("selection-choice");
  const hide = () => {
    list.hidden = true;
  };
  return {
    show({ clientX, clientY }, choices, question) {
      const line = document.createElement("p");
      line.textContent = question ?? "";
      const buttons = choices.map(({ label, isName, choose }) => {
        const item = document.createElement("button");
        item.type = "button";
        item.textContent = label;
        item.translate = !isName;
        item.onclick = () => {
          hide();
          choose();
        };
        return item;
      });
      list.replaceChildren(...(question ? [line] : []), ...buttons);
      list.hidden = false;
      const view = (list.offsetParent ?? list).getBoundingClientRect();
      const within = (place: number, room: number) => Math.max(8, Math.min(place, room - 8));
      const left = within(clientX - view.left, view.width - list.offsetWidth);
      // A message stands at the bottom, so a list for the lower half grows upwards.
      const below = clientY - view.top;
      const start = below < view.height / 2 ? below + 12 : below - 12 - list.offsetHeight;
      const top = within(start, view.height - list.offsetHeight);
      list.style.translate = `${left}px ${top}px`;
    },
    hide,
  };
}
