/**
 * Which key runs a command now: a person may have chosen another one than it comes with, or given that to something else.
 * Whoever shows a key asks here. On the page, an element with `data-key="measure"` holds the key of that command, and with
 * `data-title` it has it in its title, in place of the `{}`.
 */
import { COMMANDS, type CommandName } from "./command-table.ts";
import { raise } from "./page-events.ts";

declare module "./page-events.ts" {
  interface PageEvents {
    /** Other keys run the commands than before. */
    "trelmo:keys": undefined;
  }
}

let inForce = (name: CommandName): string => COMMANDS[name].key ?? "";

/** Empty for a command without a key. */
export const keyOf = (name: CommandName): string => inForce(name);

/** The same where a text can't do without a word. */
export const keyText = (name: CommandName): string => keyOf(name) || "—";

/** Says how the keys in force are found out. */
export function answerKeys(answer: typeof keyOf): void {
  inForce = answer;
  keysChanged();
}

export function keysChanged(): void {
  showKeys(document);
  raise("trelmo:keys");
}

/** Fills in the keys of a piece of markup. */
export function showKeys(root: ParentNode): void {
  for (const place of root.querySelectorAll<HTMLElement | SVGElement>("[data-key]")) {
    const key = keyText(place.dataset.key as CommandName);
    const { title } = place.dataset;
    if (title === undefined) place.textContent = key;
    else
      place.setAttribute(
        "title",
        title.replace("{}", () => key),
      );
  }
}
