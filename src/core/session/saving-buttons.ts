import { define } from "../platform/commands.ts";
import { confirmDialog } from "../platform/dialogs.ts";
import { onPress } from "../platform/elements.ts";
import { openSavedVersions } from "./saved-versions.ts";
import type { Session } from "./session.ts";

/** What the project menu offers for saving, and the ways out of a refused save. */
export function setupSavingButtons(session: Session): void {
  const { run, flush, toast } = session;
  const isOpen = () => Boolean(session.getProject());
  define("save", {
    isPossible: isOpen,
    run: () =>
      run(async () => {
        await flush();
        toast("Projekt je uložen v zařízení");
      }),
  });
  define("savedVersions", { isPossible: isOpen, run: () => run(() => openSavedVersions(session)) });
  onPress("save-retry", () => run(flush));
  onPress("save-reload", () =>
    confirmDialog(
      "Načíst poslední uložený stav?",
      "Neuložené změny budou zahozeny. Před pokračováním si stáhni zálohu.",
      session.revertProject,
      "Načíst uložený stav",
    ),
  );
}
