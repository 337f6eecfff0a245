import { byId, make } from "../../core/platform/elements.ts";
import type { EditorState } from "../../editor/editor-interface.ts";
import type { CommandName } from "../commands.ts";
import type { Workspace } from "../workspace.ts";
import { keyedButton } from "./keyed-button.ts";

type Tool = readonly [id: string, icon: string, label: string, key: string, command: CommandName, needsPart?: "1"];

const GROUPS: readonly (readonly Tool[])[] = [
  [
    ["select", "select", "Vybrat", "V", "select"],
    ["translate", "move", "Posun", "G", "translate"],
    ["rotate", "rotate", "Otočit", "R", "rotate"],
    ["scale", "scale", "Měřítko", "S", "scale"],
  ],
  [
    ["measure", "measure", "Měřit", "M", "measure"],
    ["cut", "cut", "Řez", "K", "cut", "1"],
    ["hole", "hole", "Díra", "H", "hole", "1"],
    ["text", "text", "Text", "T", "textOnFace", "1"],
  ],
  [
    ["mesh", "mesh", "Síť", "Tab", "editMesh", "1"],
    ["sculpt", "sculpt", "Štětce", "B", "sculpt", "1"],
    ["paint", "paint", "Malovat", "P", "paint", "1"],
  ],
];

export function setupToolRail({ commands }: Workspace): (facts: EditorState) => void {
  const buttons = new Map<HTMLButtonElement, CommandName>();
  const groups = GROUPS.map((tools) =>
    tools.map(([id, icon, label, key, command, needsPart = ""]) => {
      const button = keyedButton(icon, label, key);
      button.ariaLabel = label;
      if (id === "translate") button.title = "Posun (G): chyť díl myší a táhni po podložce, nebo táhni za šipku";
      Object.assign(button.dataset, { tool: id, needsPart });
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
