import { byId } from "./elements.ts";

const SHOWN_MS = 4500;

let line: HTMLElement | undefined;
let hiding: ReturnType<typeof setTimeout> | undefined;

/** One short message at the bottom of the window; the next one takes its place. */
export function toast(message: string): void {
  const element = theLine();
  place(element);
  element.textContent = message;
  element.hidden = false;
  clearTimeout(hiding);
  hiding = setTimeout(() => {
    element.hidden = true;
  }, SHOWN_MS);
}

/** Kept here, because a dialog that is removed from the page may take the line with it. */
function theLine(): HTMLElement {
  if (line) return line;
  line = byId("toast");
  // A message shown in a dialog outlives it: `close` doesn't bubble, so it is caught on its way down.
  document.addEventListener("close", () => line && place(line), { capture: true });
  return line;
}

/** Everything outside an open dialog lies under it. */
function place(element: HTMLElement) {
  const home = document.querySelector("dialog[open]") ?? document.body;
  if (element.parentElement !== home) home.append(element);
}
