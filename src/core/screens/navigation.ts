/** The controls that lead from screen to screen. */
import { define } from "../platform/commands.ts";
import { onPressAll } from "../platform/elements.ts";
import { on } from "../platform/page-events.ts";
import { showTab } from "../platform/tabs.ts";
import type { Session } from "../session/session.ts";
import type { NameDialog } from "./name-dialog.ts";

/**
 * Adds the event to the shared type map, so that `on` below knows its name and that its detail is
 * a tab name or undefined.
 */
declare module "../platform/page-events.ts" {
  interface PageEvents {
    /** Opens the settings on the tab with this name. */
    "trelmo:show-settings": string | undefined;
  }
}

export function setupNavigation(session: Session, names: NameDialog): void {
  const show = (screen: string) => void session.visit(screen);
  onPressAll("[data-nav]", ({ dataset }) => show(dataset.nav ?? ""));
  onPressAll("[data-back-projects]", () => show("projects"));
  onPressAll("[data-new-project]", names.newProject);
  define("newProject", { run: names.newProject });
  define("renameProject", {
    // `run` looks for the project again by itself, so running the command with none open does
    // nothing.
    isPossible: () => Boolean(session.getProject()),
    run() {
      const project = session.getProject();
      if (project) names.rename(project);
    },
  });
  define("projects", { run: () => show("projects") });
  define("wiki", { run: () => show("wiki") });
  define("settings", { run: () => show("settings") });
  define("photoPart", { run: () => show("photo") });
  define("account", { run: () => void openSection(session, "settings", "sync") });
  // An action of the project menu closes it.
  onPressAll("#workspace-project-actions button", ({ parentElement }) => parentElement?.hidePopover());

  // An empty tab name falls back to "quotes" just as a missing one does, which `??` would not do.
  on("trelmo:show-settings", (tab) => void openSection(session, "settings", tab || "quotes"));
}

/** Shows a screen and one of its tabs. */
export async function openSection(session: Session, screen: string, tab?: string): Promise<void> {
  await session.visit(screen);
  // The visit may end on another screen than the one asked for; the tab is then left alone.
  // Without a tab, the function only changes the screen.
  if (tab && session.screen() === screen) showTab(screen, tab);
}
