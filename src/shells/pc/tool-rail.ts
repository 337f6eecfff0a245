import { COMMANDS, type CommandName } from "../../core/platform/command-table.ts";
import { byId, make } from "../../core/platform/elements.ts";
import { keyedButton } from "./keyed-button.ts";

/** By the tool's own name on the page. */
const GROUPS: readonly Readonly<Record<string, CommandName>>[] = [
  { select: "select", translate: "translate", rotate: "rotate", scale: "scale" },
  { measure: "measure", cut: "cut", hole: "hole", text: "textOnFace" },
  { mesh: "editMesh", sculpt: "sculpt", paint: "paint" },
];

export function fillToolRail(): void {
  const groups = GROUPS.map((tools) =>
    Object.entries(tools).map(([tool, command]) => {
      const button = keyedButton(command);
      button.ariaLabel = button.firstElementChild?.textContent ?? "";
      if (tool === "translate") {
        button.dataset.title = "Posun ({}): chyť díl myší a táhni po podložce, nebo táhni za šipku";
      }
      Object.assign(button.dataset, { tool, needsPart: COMMANDS[command].needs === "part" ? "1" : "" });
      return button;
    }),
  );
  byId("pc-tools").replaceChildren(...groups.flatMap((tools) => [make("hr"), ...tools]).slice(1));
}
