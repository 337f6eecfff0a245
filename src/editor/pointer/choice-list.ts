import { clamped } from "../../core/model/numbers.ts";
import { byId, make } from "../../core/platform/elements.ts";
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
      const buttons = choices.map(({ label, isName, choose }) => {
        const item = make("button", "", label);
        item.translate = !isName;
        item.onclick = () => {
          hide();
          choose();
        };
        return item;
      });
      list.replaceChildren(...(question ? [make("p", "", question)] : []), ...buttons);
      list.hidden = false;
      const view = (list.offsetParent ?? list).getBoundingClientRect();
      const left = clamped(clientX - view.left, 8, view.width - list.offsetWidth - 8);
      // A message stands at the bottom, so a list for the lower half grows upwards.
      const below = clientY - view.top;
      const start = below < view.height / 2 ? below + 12 : below - 12 - list.offsetHeight;
      const top = clamped(start, 8, view.height - list.offsetHeight - 8);
      list.style.translate = `${left}px ${top}px`;
    },
    hide,
  };
}
