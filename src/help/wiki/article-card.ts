/*
 * Builds the card of one guide article as DOM elements. The head comes first, then whichever of
 * the animated stage and the shortcut grid the article has, then the foldable steps, and last an
 * optional tip and jump button. Plain texts go in through the element helper, while steps are
 * parsed as markup. The card keeps no state of its own: the caller decides whether the steps start
 * unfolded and what a jump does.
 */
import { keyText, showKeys } from "../../core/platform/command-keys.ts";
import { make } from "../../core/platform/elements.ts";
import type { ScreenName } from "../../core/session/screens.ts";
import { createAnimatedStage } from "./stages/stage-player.ts";
import type { ShortcutRow, WikiArticle } from "./wiki-article.ts";

export type OpenSection = (screen: ScreenName, tab?: string) => void;

interface CardOptions {
  readonly pc: boolean;
  /** Whether the detailed steps are unfolded. */
  readonly isOpen: boolean;
  readonly openSection: OpenSection;
}

export function articleCard(article: WikiArticle, { pc, isOpen, openSection }: CardOptions): HTMLElement {
  const { id, badge, title, summary, stage, shortcutGrid, steps, tip, action } = article;
  const card = make("article", "card wiki-card stack");
  card.dataset.wikiId = id;

  const head = make("header", "wiki-card-head");
  head.append(make("span", "wiki-badge", badge), make("h2", "", title), make("p", "muted wiki-summary", summary));
  card.append(head);
  // Both an article without a stage and a stage that yields no player leave the card without a
  // picture.
  const player = stage && createAnimatedStage(stage, pc);
  if (player) card.append(player);
  if (shortcutGrid) card.append(shortcutList(shortcutGrid));

  const details = make("details", "wiki-details");
  details.open = isOpen;
  const list = make("ol", "wiki-steps");
  list.append(...steps.map(stepItem));
  details.append(make("summary", "", "Detailní návod a vysvětlení"), list);
  card.append(details);

  if (tip) card.append(make("p", "wiki-tip", `💡 Tip: ${tip}`));
  if (action) {
    const jump = make("button", "wiki-jump-btn", `→ ${action.label}`);
    jump.onclick = () => openSection(action.screen, action.tab);
    card.append(jump);
  }
  return card;
}

/** The markup is ours: an article is a constant of this app. */
function stepItem(markup: string): HTMLLIElement {
  const item = make("li");
  item.innerHTML = markup;
  // Works on elements, so the markup must have been parsed before.
  showKeys(item);
  return item;
}

function shortcutList(rows: readonly ShortcutRow[]): HTMLElement {
  const grid = make("div", "wiki-shortcut-grid");
  grid.append(
    ...rows.map(({ keys: shown, desc }) => {
      // A single string names a command whose key is looked up and shown as one cap; a list is
      // shown as it stands, one cap per entry.
      const keys = typeof shown === "string" ? [keyText(shown)] : shown;
      const caps = make("span", "wiki-sc-keys");
      // Puts a plus between caps: Ctrl and Z become Ctrl, +, Z. The empty string made in front of
      // the first key is filtered out.
      caps.append(...keys.flatMap((key, index) => [index ? "+" : "", make("kbd", "wiki-kbd", key)]).filter(Boolean));
      const row = make("div", "wiki-sc-row");
      row.append(caps, make("span", "", desc));
      return row;
    }),
  );
  return grid;
}
