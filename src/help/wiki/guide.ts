/** The guide's screen: articles to leaf through by category, or to find by their words. Loaded when it is first shown. */
import "./guide.css";
import { byId, input, make } from "../../core/platform/elements.ts";
import { translateText } from "../../core/platform/i18n.ts";
import { on } from "../../core/platform/page-events.ts";
import { hasMouse } from "../../core/platform/pc-layout.ts";
import { markTabs } from "../../core/platform/tabs.ts";
import { articleCard, type OpenSection } from "./article-card.ts";
import { isFound } from "./article-search.ts";
import { ARTICLES } from "./articles.ts";
import { type Category, PC_CATEGORIES, PHONE_CATEGORIES } from "./categories.ts";
import { resolveArticle } from "./wiki-article.ts";

const PC_PLACEHOLDER = "Hledat… (např. zkratky, myš, gizmo, štětec, STEP, převisy, ZIP, QR)";
const PC_INTRO =
  "Všechny nástroje, ovládání myší, klávesové zkratky, 3D modelování, tisk i zakázky vysvětlené krok za krokem s živými animacemi — 100 % offline.";

/**
 * Call it once for the page: each call adds its own listeners and observer and keeps its own
 * chosen category.
 */
export function showGuide(openSection: OpenSection): void {
  const search = input("wiki-search");
  const intro = byId("wiki-intro");
  // The phone texts stand in the page itself. They have to be read before the first renderCats,
  // which overwrites them on a PC, or there would be nothing to return to.
  const phone = { placeholder: search.placeholder, intro: intro.textContent };
  let active: Category[0] = "all";
  let pc = hasMouse();

  function renderCats(): void {
    const categories = pc ? PC_CATEGORIES : PHONE_CATEGORIES;
    // The two lists differ, so a switch of layout can remove the chosen category. With shortcuts
    // chosen on a PC, the phone list has no such button, and without this reset no card would
    // match.
    if (!categories.some(([id]) => id === active)) active = "all";
    search.placeholder = pc ? PC_PLACEHOLDER : phone.placeholder;
    intro.textContent = pc ? PC_INTRO : phone.intro;
    byId("wiki-categories").replaceChildren(
      ...categories.map(([id, label]) => {
        const button = make("button", "wiki-cat-btn", label);
        button.role = "tab";
        markTabs([button], () => id === active);
        button.dataset.wikiCat = id;
        button.onclick = () => {
          // Both halves are drawn again, since the marked button changes along with the cards.
          active = id;
          render();
        };
        return button;
      }),
    );
  }

  function renderCards(): void {
    // A query of spaces alone counts as none.
    const query = search.value.trim();
    // Resolving comes before the search, so that words are looked for in the wording this device
    // shows and not in the other one.
    const articles = ARTICLES.filter(({ pcOnly }) => pc || !pcOnly)
      .map((article) => resolveArticle(article, pc))
      .filter(({ cat }) => active === "all" || cat === active)
      .filter((article) => !query || isFound(query, article, translateText));
    byId("wiki-empty").hidden = articles.length > 0;
    byId("wiki-cards").replaceChildren(
      ...articles.map((article, index) => {
        // Results of a search or a category are all unfolded; in the plain full list just the
        // first card is.
        const isOpen = Boolean(query) || active !== "all" || index === 0;
        return articleCard(article, { pc, isOpen, openSection });
      }),
    );
  }

  function render(): void {
    renderCats();
    renderCards();
  }

  search.addEventListener("input", renderCards);
  // Cards can show keys by the name of their command, so they are drawn anew; the category buttons
  // hold no keys.
  on("trelmo:keys", renderCards);
  // The class of the root element can change for other reasons too, so the cards are rebuilt only
  // when hasMouse gives a new answer.
  new MutationObserver(() => {
    if (pc === hasMouse()) return;
    pc = hasMouse();
    render();
  }).observe(document.documentElement, { attributeFilter: ["class"] });
  render();
}
