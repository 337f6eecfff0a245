/** The work that goes on beside everything else, each with its name and a button that stops it. */
import { byId, make } from "./elements.ts";
import { keptOnTop } from "./top-layer.ts";

let list: { element: HTMLElement; lift(): void } | undefined;

function found() {
  const element = byId("under-way");
  return { element, lift: keptOnTop(element) };
}

/** Shown until the returned function is called. What is done in a moment isn't seen at all. */
export function showUnderWay(text: string, stop: () => void): () => void {
  list ??= found();
  const row = make("li");
  const button = make("button", "", "Zastavit");
  button.onclick = () => {
    row.remove();
    stop();
  };
  row.append(make("span", "", text), button);
  list.element.append(row);
  list.lift();
  return () => row.remove();
}
