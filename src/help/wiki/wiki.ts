/** Everything that explains the app: the guide with its articles, and the short video. */
import type { Session } from "../../core/session/session.ts";
import type { OpenSection } from "./article-card.ts";

export function setupWiki(session: Session, openSection: OpenSection): void {
  let guide: Promise<void> | undefined;
  // Its texts and drawings are not needed before somebody looks.
  session.onShow("wiki", () => {
    guide ??= import("./guide.ts").then(({ showGuide }) => showGuide(openSection));
    return guide;
  });
}
