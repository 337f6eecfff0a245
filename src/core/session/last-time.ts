/** The lines in a dialog or a form that tell of unfinished work from last time. */
import { make } from "../platform/elements.ts";

/**
 * One press brings back what is on offer, the next gives it up again. `bringBack` returns how that is done; with `giveUp` it is
 * back already.
 */
export function tellOfLastTime(root: HTMLElement, bringBack: () => () => void, giveUp?: () => void): void {
  const line = make("p", "last-time");
  const text = make("span");
  const swap = make("button");
  function show() {
    text.textContent = giveUp ? "Rozdělané úpravy z minula jsou zpátky." : "Z minula tu zůstaly rozdělané úpravy.";
    swap.textContent = giveUp ? "Začít znovu" : "Vrátit";
  }
  swap.onclick = () => {
    if (giveUp) {
      giveUp();
      giveUp = undefined;
    } else giveUp = bringBack();
    show();
  };
  show();
  line.append(text, swap);
  put(root, line);
}

/** Names the entries that didn't come back. */
export function tellOfChanged(root: HTMLElement, entries: readonly string[]): void {
  root.querySelector(".last-time.changed")?.remove();
  if (!entries.length) return;
  const text = `Z minula se nevrátilo, co se tu mezitím změnilo: ${entries.join(", ")}.`;
  const line = make("p", "last-time changed", text);
  // Below the button that is being pressed.
  const offer = root.querySelector(".last-time");
  if (offer) offer.after(line);
  else put(root, line);
}

function put(root: HTMLElement, line: HTMLElement) {
  const head = root.querySelector("dialog h2")?.closest("dialog > :not(form), dialog > form > *");
  if (head) head.after(line);
  else root.prepend(line);
}

export function hideLastTime(root: HTMLElement): void {
  for (const line of root.querySelectorAll(".last-time")) line.remove();
}
