import { make } from "../../core/platform/elements.ts";

/** A button with a symbol of the app's own (its name in `icons.css`), a label, and the key that does the same. */
export function keyedButton(icon: string, label: string, key: string): HTMLButtonElement {
  const button = make("button");
  button.append(make("span", "", label), make("kbd", "", key));
  button.title = `${label} (${key})`;
  button.dataset.icon = "";
  button.style.setProperty("--i", `var(--i-${icon})`);
  return button;
}
