import { byId, make } from "../../core/platform/elements.ts";
import type { CommandName } from "../commands.ts";
import type { EditorFacts } from "../editor-facts.ts";
import type { Workspace } from "../workspace.ts";

type Tool = readonly [id: string, label: string, key: string, command: CommandName, needsPart?: "1"];

const GROUPS: readonly (readonly Tool[])[] = [
  [
    ["select", "Vybrat", "V", "select"],
    ["translate", "Posun", "G", "translate"],
    ["rotate", "Otočit", "R", "rotate"],
    ["scale", "Měřítko", "S", "scale"],
  ],
  [
    ["measure", "Měřit", "M", "measure"],
    ["cut", "Řez", "K", "cut", "1"],
    ["hole", "Díra", "H", "hole", "1"],
    ["text", "Text", "T", "textOnFace", "1"],
  ],
  [
    ["mesh", "Síť", "Tab", "editMesh", "1"],
    ["sculpt", "Štětce", "B", "sculpt", "1"],
    ["paint", "Malovat", "P", "paint", "1"],
  ],
];

export function setupToolRail({ commands }: Workspace): (facts: EditorFacts) => void {
  const buttons = new Map<HTMLButtonElement, CommandName>();
  const groups = GROUPS.map((tools) =>
    tools.map(([id, label, key, command, needsPart]) => {
      const button = make("button");
      button.append(make("span", "", label), make("kbd", "", key));
      button.ariaLabel = label;
      button.title =
        id === "translate" ? "Posun (G): chyť díl myší a táhni po podložce, nebo táhni za šipku" : `${label} (${key})`;
      Object.assign(button.dataset, { icon: "", tool: id, needsPart: needsPart ?? "" });
      button.onclick = commands[command].run;
      buttons.set(button, command);
      return button;
    }),
  );
  byId("pc-tools").replaceChildren(...groups.flatMap((tools) => [make("hr"), ...tools]).slice(1));

  return ({ body, busy }) => {
    for (const [button, command] of buttons) {
      button.disabled = button.dataset.needsPart === "1" && (!body || busy);
      const isOn = commands[command].isOn?.();
      if (isOn !== undefined) button.ariaPressed = String(isOn);
    }
  };
}
