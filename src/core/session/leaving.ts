import type { Session } from "./session.ts";

/** Hiding the page saves; leaving it with unsaved edits asks first; another name in the address opens that screen. */
export function guardLeaving(session: Session): void {
  window.addEventListener("beforeunload", (event) => {
    if (session.isUnsaved()) event.preventDefault();
  });
  document.addEventListener("visibilitychange", () => {
    // A refused save is reported by its panel.
    if (document.hidden) session.flush().catch(() => {});
  });
  window.addEventListener("hashchange", () => void session.run(() => session.show(location.hash.slice(1))));
}
