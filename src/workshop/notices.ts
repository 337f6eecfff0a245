import { toast } from "../core/platform/toast.ts";

/** The line of each place that reports; a card that isn't on the page has none. */
const LINES = {
  global: "print-status",
  printers: "printers-inline-status",
  profile: "profile-inline-status",
  notifications: "notif-inline-status",
  quotes: "qd-inline-status",
};
export type NoticeScope = keyof typeof LINES;

/** Says something in one place, and as a toast; the other places fall silent. An empty message clears them all. */
export function setNotice(message: string, scope: NoticeScope = "global"): void {
  for (const [name, id] of Object.entries(LINES)) {
    const line = document.getElementById(id);
    if (line) line.textContent = name === scope ? message : "";
  }
  if (message) toast(message);
}
