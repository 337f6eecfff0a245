/** What the header and the panel of a refused save say about the open project. */
import { commandsChanged } from "../platform/commands.ts";
import { byId } from "../platform/elements.ts";
import type { SaveLoop } from "./save-loop.ts";
import type { ScreenName } from "./screens.ts";

export function showSaveStatus({ project, state, refusal }: SaveLoop, screen: ScreenName): void {
  const title = byId("project-title");
  title.textContent = title.title = project?.name ?? "Zelvorn";
  // Every other screen has a heading of its own.
  const isHeading = Boolean(project) && screen === "editor";
  title.role = isHeading ? "heading" : null;
  title.ariaLevel = isHeading ? "1" : null;
  for (const place of document.querySelectorAll("[data-save-status]")) {
    place.textContent = project ? STATES[state] : withoutProject();
    place.classList.toggle("invalid", state === "refused");
  }
  for (const id of ["header-export", "header-print", "header-quote"]) byId(id).hidden = !project || screen !== "editor";
  commandsChanged();
  byId("save-error").hidden = refusal === undefined;
  byId("save-error-message").textContent = refusal ?? "";
}

const STATES = {
  saved: "Uloženo v zařízení",
  pending: "Ukládám…",
  refused: "Neuloženo · stáhni zálohu",
};

const withoutProject = () =>
  document.documentElement.classList.contains("pc")
    ? "Projekty se ukládají v počítači"
    : "Projekty se ukládají v telefonu";
