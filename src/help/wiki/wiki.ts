/** Everything that explains the app: the guide with its articles, and the short video. */
import { sentenceOf } from "../../core/model/refusal.ts";
import { byId, onPress } from "../../core/platform/elements.ts";
import { loadedOnce } from "../../core/platform/loaded-once.ts";
import type { Session } from "../../core/session/session.ts";
import type { OpenSection } from "./article-card.ts";

export function setupWiki(session: Pick<Session, "loadWith" | "onShow">, openSection: OpenSection): void {
  // Its texts and drawings come when the app rests, and are drawn when somebody looks.
  const articles = session.loadWith([], () => import("./guide.ts"));
  const guide = loadedOnce(async () => (await articles()).showGuide(openSection));

  async function show() {
    const line = byId("wiki-loading");
    const again = byId("wiki-retry");
    again.hidden = true;
    line.textContent = "Načítám…";
    try {
      await guide();
      line.textContent = "";
    } catch (error) {
      line.textContent = sentenceOf(error);
      again.hidden = false;
    }
  }
  // Nobody waits for it: other screens can be opened meanwhile.
  session.onShow("wiki", () => void show());
  onPress("wiki-retry", show);
}
