import type { CommandName } from "../../core/platform/command-table.ts";
import { byId } from "../../core/platform/elements.ts";
import { keyedButton } from "./keyed-button.ts";

const MODES: Readonly<Record<string, CommandName>> = {
  body: "pickBody",
  face: "pickFace",
  edge: "pickEdge",
  vert: "pickVertex",
};

/** What a click on the model picks. */
export function fillPickBar(): void {
  const modes = Object.entries(MODES).map(([mode, command]) => {
    const choice = keyedButton(command);
    choice.dataset.pcPick = mode;
    return choice;
  });
  byId("pc-pickbar").prepend(...modes);
}
