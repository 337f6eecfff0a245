/** The line in a dialog or a form that tells of unfinished work from last time. */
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
  const head = root.querySelector("dialog h2")?.closest("dialog > :not(form), dialog > form > *");
  if (head) head.after(line);
  else root.prepend(line);
}

export const hideLastTime = (root: HTMLElement): void => root.querySelector(".last-time")?.remove();
