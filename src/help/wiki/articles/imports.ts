/*
 * Tells how a part can come from a file, a photo or a template, as data for one guide card. The
 * general and the pc steps differ in where the commands are found, while the step on the
 * configurators is common to both.
 */
import type { WikiArticle } from "../wiki-article.ts";

/**
 * The number in the heading must match the list after it, which names seven.
 */
const DESIGNERS =
  "<b>Sedm konfigurátorů.</b> Krabička, organizér do zásuvky, šroub s maticí, zkouška vůlí, domácnost, květináč a elektrika. Zadáš rozměry, uvidíš náhled a stáhneš STL nebo barevný 3MF.";

/**
 * The action has no tab, so the card's button passes undefined for it and only the screen is
 * named.
 */
export const imports: WikiArticle = {
  id: "step-photo-designer",
  cat: "designer",
  badge: "IMPORT & ŠABLONY",
  title: "Hotové modely, fotky a šablony",
  summary: "Díl nemusí vzniknout od nuly: vlož soubor, vyfoť předlohu nebo jen zadej rozměry.",
  stage: "stepDesigner",
  steps: [
    "<b>STEP a STL.</b> Na obrazovce Projekty je <code>Import STL / STEP</code>. Do otevřeného projektu vložíš soubor pod <em>Přidat</em>.",
    "<b>Díl z fotky.</b> Pod <em>Přidat</em> je i <code>◎ Díl z fotky</code>. Vyfoť předmět shora, uprav obrys, změř jednu známou vzdálenost a zadej výšku.",
    DESIGNERS,
  ],
  tip: "Foť shora a z větší dálky, zkreslení okrajů pak bude nejmenší.",
  action: { label: "Otevřít Návrhář", screen: "designer" },
  pc: {
    steps: [
      "<b>STEP a STL.</b> Soubor přetáhni myší do okna, nebo ho vyber v nabídce <em>Soubor</em>.",
      "<b>Díl z fotky.</b> Najdeš ho v nabídce <em>Vložit</em>. Nahraj snímek předmětu shora, uprav obrys, změř jednu známou vzdálenost a zadej výšku.",
      DESIGNERS,
    ],
  },
};
