import { byId } from "./elements.ts";
import { keptOnTop } from "./top-layer.ts";

/**
 * A function that shows short messages in an element for a while; the next one takes the place of the one before. The
 * element is kept here, because a dialog that is removed from the page may take it along.
 */
export function createMessageLine(id: string, shownMs: number): (message: string) => void {
  let line: { element: HTMLElement; lift(): void } | undefined;
  let hiding: ReturnType<typeof setTimeout> | undefined;

  function found() {
    const element = byId(id);
    return { element, lift: keptOnTop(element) };
  }

  return (message) => {
    line ??= found();
    const { element, lift } = line;
    lift();
    element.textContent = message;
    element.hidden = false;
    clearTimeout(hiding);
    hiding = setTimeout(() => {
      element.hidden = true;
    }, shownMs);
  };
}
