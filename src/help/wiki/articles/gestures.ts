/*
 * Holds the article on touch gestures and frequent questions as constant data, with a general
 * wording and a second one under pc. Steps are HTML strings that the card parses, so their tags
 * have to be closed properly. Answers that hold on every device are constants used by both lists,
 * which keeps the two wordings from drifting apart.
 */
import type { WikiArticle } from "../wiki-article.ts";

/**
 * Names a button and a settings tab by their labels, so it has to change along with them.
 */
const UPDATES =
  "<b>Jak aktualizovat?</b> V Nastavení na kartě O aplikaci je tlačítko <code>🔄 Zkontrolovat aktualizace</code>.";
const FORMATS =
  "<b>STL, nebo 3MF?</b> STL je jen tvar a otevře ho každý slicer. Formát 3MF nese i barvy, proto je v Exportu na prvním místě.";

/**
 * The gestures step appears only in the general list; the pc list ends with a lost model instead.
 * There the kbd element is left empty and names its command in data-key, so the text doesn't fix a
 * particular key.
 */
export const gestures: WikiArticle = {
  id: "gestures-faq",
  cat: "gestures",
  badge: "GESTA & FAQ",
  title: "Gesta a časté otázky",
  summary: "Čtyři gesta, která ušetří nejvíc času, a odpovědi na to, na co se lidé ptají nejčastěji.",
  stage: "gestures",
  steps: [
    "<b>Gesta na modelu.</b> Jedním prstem otáčíš, dvěma posouváš a přibližuješ. Klepnutí dvěma prsty vrátí krok zpět, třemi vpřed a dvojí klepnutí na díl ho vycentruje.",
    "<b>Jak na nový telefon?</b> Přihlas se v něm ke stejnému účtu a všechno se stáhne samo. Vlastní kopii skladu a nabídek uloží <code>↓ Záloha dílny</code> v Nastavení na kartě Účet.",
    UPDATES,
    "<b>Model se nevejde na podložku?</b> Zmenši ho, otoč, nebo ho rozřízni: <em>Řez rovinou</em> je vpravo pod <code>+ Úpravy</code>. Poloviny se dají spojit kolíky.",
    FORMATS,
  ],
  tip: "Gesta můžeš vypnout v Nastavení na kartě Modelování.",
  action: { label: "Nastavení → O aplikaci", screen: "settings", tab: "about" },
  pc: {
    badge: "TIPY & FAQ",
    title: "Tipy a časté otázky",
    summary: "Přenos dílny, aktualizace, velké modely a formáty: odpovědi na to, na co se lidé ptají nejčastěji.",
    steps: [
      "<b>Jak na jiný počítač nebo telefon?</b> Přihlas se v něm ke stejnému účtu a všechno se stáhne samo. Vlastní kopii skladu a nabídek uloží <code>↓ Záloha dílny</code> v Nastavení na kartě Účet.",
      UPDATES,
      "<b>Vejde se model na podložku?</b> Okno <em>Export</em> porovná rozměry s tvou tiskárnou. Velký díl rozřízne nástroj <em>Řez</em> a poloviny se dají spojit kolíky.",
      FORMATS,
      '<b>Model zmizel z obrazovky?</b> Vrátí ho klávesa <kbd class="wiki-kbd" data-key="fit"></kbd>.',
    ],
    tip: "Bubliny s nápovědou u kurzoru zapneš i vypneš v nabídce Nápověda.",
  },
};
