/** The card in the settings where a person chooses the keys. */
import "./key-settings.css";
import { keyText } from "../../core/platform/command-keys.ts";
import { define } from "../../core/platform/commands.ts";
import { button, byId, make, showText } from "../../core/platform/elements.ts";
import { raise } from "../../core/platform/page-events.ts";
import { run } from "../../core/platform/work-queue.ts";
import { BINDINGS } from "./key-bindings.ts";
import type { KeyChoice } from "./key-choice.ts";
import { comboOf, readKeyMap, withKey } from "./key-map.ts";

export function setupKeySettings(keys: KeyChoice): void {
  const list = byId("pc-keys-list");
  /** The command that waits for its new key. */
  let waiting = "";
  const note = (text: string) => showText("pc-keys-note", text);

  function render(): void {
    list.replaceChildren(
      ...keys.offered().map(({ id, label, key }) => {
        const name = make("span", "", label);
        name.id = `pc-key-name-${id}`;
        const choose = make("button", "pc-key-btn");
        choose.id = `pc-key-${id}`;
        choose.dataset.bind = id;
        choose.title = `Výchozí: ${key || "—"}`;
        choose.setAttribute("aria-labelledby", `${name.id} ${choose.id}`);
        choose.onclick = () => {
          // Some browsers leave a pressed button without the focus, and losing it ends the waiting.
          choose.focus();
          wait(id);
          note("");
        };
        choose.onblur = () => waiting === id && wait("");
        const row = make("div", "pc-key-row");
        row.append(name, choose);
        return row;
      }),
    );
    wait("");
  }

  function wait(id: string): void {
    waiting = id;
    for (const { id: own, command } of keys.offered()) {
      button(`pc-key-${own}`).replaceChildren(own === id ? "Stiskni klávesu…" : make("kbd", "", keyText(command)));
    }
  }

  function choose(id: string, key: string): void {
    const { map, robbed } = withKey(BINDINGS, keys.current(), id, key);
    keys.change(map);
    wait("");
    if (!key) note("Zkratka smazána.");
    else if (robbed) note(`${key} předtím patřilo k „${robbed.label}“ – tam je teď zkratka prázdná.`);
    else note(`Uloženo: ${key}.`);
  }

  // On the window, so that no other key of the app sees the press.
  window.addEventListener(
    "keydown",
    (event) => {
      if (!waiting) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      if (event.key === "Escape") wait("");
      else if (event.key === "Backspace") choose(waiting, "");
      else {
        const key = comboOf(event);
        if (key) choose(waiting, key);
      }
    },
    { capture: true },
  );

  button("pc-keys-reset").onclick = () => {
    keys.change(readKeyMap(BINDINGS, null));
    wait("");
    note("Zkratky vráceny na výchozí.");
  };
  define("keySettings", {
    run() {
      raise("trelmo:show-settings", "cad");
      // The settings are shown by a task of the queue.
      void run(() => byId("pc-keys-settings").scrollIntoView({ behavior: "smooth", block: "start" }));
    },
  });
  // Which tools are there is known when the start-up is through.
  new MutationObserver(() => document.body.dataset.activeScreen === "settings" && render()).observe(document.body, {
    attributeFilter: ["data-active-screen"],
  });
}
