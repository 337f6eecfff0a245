/** The work that goes on beside everything else, each with its name and a button that stops it. */
import { byId, make } from "./elements.ts";
import { keptOnTop } from "./top-layer.ts";

let list: { element: HTMLElement; lift(): void } | undefined;

function found() {
  const element = byId("under-way");
  return { element, lift: keptOnTop(element) };
}

interface UnderWay {
  say(text: string): void;
  end(): void;
}

/** Shown until its end. What is done in a moment isn't seen at all. */
export function showUnderWay(text: string, stop: () => void): UnderWay {
  list ??= found();
  const row = make("li");
  const button = make("button", "", "Zastavit");
  button.onclick = () => {
    row.remove();
    stop();
  };
  const line = make("span", "", text);
  row.append(line, button);
  list.element.append(row);
  list.lift();
  return {
    say(next) {
      line.textContent = next;
    },
    end: () => row.remove(),
  };
}
