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
  const { element } = list;
  /** Messages keep clear of it by a class of the page: asked by `:has()`, the page would look for it after every change in it. */
  const follow = () => document.body.classList.toggle("work-under-way", element.childElementCount > 0);
  function end() {
    row.remove();
    follow();
  }
  button.onclick = () => {
    end();
    stop();
  };
  const line = make("span", "", text);
  row.append(line, button);
  element.append(row);
  follow();
  list.lift();
  return {
    say(next) {
      line.textContent = next;
    },
    end,
  };
}
