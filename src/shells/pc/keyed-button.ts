import { COMMANDS, type CommandName, wordsIn } from "../../core/platform/command-table.ts";
import { showButton } from "../../core/platform/commands.ts";
import { make } from "../../core/platform/elements.ts";

/** A command on one of the rails: its icon, its short name, and the key that does the same. */
export function keyedButton(command: CommandName): HTMLButtonElement {
  const { icon } = COMMANDS[command];
  const label = wordsIn("rail", command);
  const button = make("button");
  const key = make("kbd");
  key.dataset.key = command;
  button.append(make("span", "", label), key);
  Object.assign(button.dataset, { icon: "", command, key: command, title: `${label} ({})` });
  button.style.setProperty("--i", `var(--i-${icon})`);
  showButton(button);
  return button;
}
