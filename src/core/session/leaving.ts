import type { Session } from "./session.ts";

/** Hiding the page saves; leaving it with unsaved edits asks first; another name in the address opens that screen. */
export function guardLeaving(session: Session): void {
  window.addEventListener("beforeunload", (event) => {
    if (!session.isUnsaved()) return;
    event.preventDefault();
    // While the browser asks, the store goes on working.
    session.flush().catch(() => {});
  });
  document.addEventListener("visibilitychange", () => {
    // A refused save is reported by its panel.
    if (document.hidden) session.flush().catch(() => {});
  });
  window.addEventListener("hashchange", ({ newURL }) => {
    // Not the address of this moment: the screen that is still opening may have written its own name there.
    const screen = new URL(newURL).hash.slice(1);
    void session.visit(screen);
  });
}
