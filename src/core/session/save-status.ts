/** What the header and the panel of a refused save say about the open project. */
import { byId } from "../platform/elements.ts";
import type { SaveLoop } from "./save-loop.ts";
import type { ScreenName } from "./screens.ts";

export function showSaveStatus({ project, state, refusal }: SaveLoop, screen: ScreenName): void {
  const title = byId("project-title");
  title.textContent = title.title = project?.name ?? "Zelvorn";
  for (const place of document.querySelectorAll("[data-save-status]")) {
    place.textContent = project ? STATES[state] : withoutProject();
    place.classList.toggle("invalid", state === "refused");
  }
  // The buttons of the project menu and of the editor's tools are there once their modules are.
  for (const control of controls(OF_PROJECT)) control.disabled = !project;
  for (const control of controls("#header-export, #header-print, #header-quote")) {
    control.hidden = !project || screen !== "editor";
  }
  byId("save-error").hidden = refusal === undefined;
  byId("save-error-message").textContent = refusal ?? "";
}

const STATES = {
  saved: "Uloženo v zařízení",
  pending: "Ukládám…",
  refused: "Neuloženo · stáhni zálohu",
};

/** What the project menu offers for the open project itself. */
const OF_PROJECT = "#project-rename, #save-now, #save, #recovery-open";

const withoutProject = () =>
  document.documentElement.classList.contains("pc")
    ? "Projekty se ukládají v počítači"
    : "Projekty se ukládají v telefonu";

const controls = (selector: string) => document.querySelectorAll<HTMLButtonElement>(selector);
