import { keyText } from "../../core/platform/command-keys.ts";
import { define, runCommand } from "../../core/platform/commands.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, make } from "../../core/platform/elements.ts";
import { FIXED, type KeyRow, MESH_KEYS } from "./key-bindings.ts";
import type { KeyChoice } from "./key-choice.ts";

/** Lists every key of the PC workspace, the chosen ones as they are now. */
export function setupShortcutsDialog(keys: KeyChoice): void {
  const box = dialog("pc-shortcuts");

  function open(): void {
    if (box.open) return;
    const chosen = keys.offered().map(({ command, label }) => [[command], label] as const);
    byId("pc-shortcuts-grid").replaceChildren(
      section("Nastavitelné", chosen),
      section("Pevné", FIXED),
      section("Úprava sítě", MESH_KEYS),
    );
    openDialog(box);
  }
  define("shortcuts", { run: open });
  button("pc-shortcuts-change").onclick = () => {
    box.close();
    runCommand("keySettings");
  };
}

function section(title: string, rows: readonly KeyRow[]): HTMLElement {
  const part = make("section");
  const list = make("dl");
  for (const [keys, meaning] of rows) {
    const row = make("div");
    const key = make("dt");
    key.append(make("kbd", "", typeof keys === "string" ? keys : keys.map(keyText).join(" / ")));
    row.append(key, make("dd", "", meaning));
    list.append(row);
  }
  part.append(make("h3", "", title), list);
  return part;
}
