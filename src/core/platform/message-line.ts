import { byId } from "./elements.ts";

/**
 * A function that shows short messages in an element for a while; the next one takes the place of the one before. The
 * element is kept here, because a dialog that is removed from the page may take it along.
 */
export function createMessageLine(id: string, shownMs: number): (message: string) => void {
  let line: HTMLElement | undefined;
  let hiding: ReturnType<typeof setTimeout> | undefined;

  function found(): HTMLElement {
    const element = byId(id);
    // A message shown in a dialog outlives it. The event doesn't bubble, so it is caught on its way down.
    document.addEventListener("close", () => lift(element), { capture: true });
    return element;
  }

  return (message) => {
    line ??= found();
    const element = line;
    lift(element);
    element.textContent = message;
    element.hidden = false;
    clearTimeout(hiding);
    hiding = setTimeout(() => {
      element.hidden = true;
    }, shownMs);
  };
}

/** Everything outside an open dialog lies under it. */
function lift(element: HTMLElement) {
  const home = document.querySelector("dialog[open]") ?? document.body;
  if (element.parentElement !== home) home.append(element);
}
