import { isUnfinished, keepUnfinished } from "../platform/unfinished.ts";
import type { Session } from "./session.ts";
import { followTyping } from "./typed-work.ts";

/** Hiding the page saves; leaving it with unsaved or unfinished work asks first; another name in the address opens that screen. */
export function guardLeaving(session: Session): void {
  followTyping(() => (session.screen() === "editor" ? session.getProject()?.id : undefined));
  function keep() {
    void keepUnfinished();
    // A refused save is reported by its panel.
    session.flush().catch(() => {});
  }
  window.addEventListener("beforeunload", (event) => {
    if (!session.isUnsaved() && !isUnfinished()) return;
    event.preventDefault();
    // While the browser asks, the store goes on working.
    keep();
  });
  document.addEventListener("visibilitychange", () => {
    if (document.hidden) keep();
  });
  window.addEventListener("hashchange", ({ newURL }) => {
    // Not the address of this moment: the screen that is still opening may have written its own name there.
    const screen = new URL(newURL).hash.slice(1);
    void session.visit(screen);
  });
}
