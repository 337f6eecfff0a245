/*
 * Covers the way from checking overhangs to a G-code file and its price, as data for one guide
 * card. Three of the five steps read the same on every device and are shared constants. The other
 * two are written twice, since the menus and the print button's role differ between the layouts.
 */
import type { WikiArticle } from "../wiki-article.ts";

/**
 * The ampersand of the button's label is written as an entity, because steps are parsed as HTML.
 */
const SLICER =
  "<b>Offline slicer.</b> Najdeš ho v okně <em>Export</em> pod tlačítkem <code>🔪 Offline Slicer → G-code &amp; náhled vrstev</code>. Nastavíš materiál, výšku vrstvy, stěny, výplň i rychlost.";
const LAYERS =
  "<b>Náhled vrstev.</b> Po naslicování projdeš posuvníkem vrstvu po vrstvě. Barvy rozliší vnější stěnu, vnitřní stěnu a výplň.";
/**
 * Shared by both lists, where it comes last: the price needs the time and grams that slicing
 * yields.
 */
const PRICE =
  "<b>Cena na jeden stisk.</b> Tlačítko <code>💰 Spočítat cenu</code> přenese čas a gramy rovnou do cenové nabídky.";

/**
 * The two summaries differ only in their last word, phone or computer, so they should be edited
 * together. The order of the steps follows the work itself: check, slice, look through the layers,
 * save, price.
 */
export const printing: WikiArticle = {
  id: "slicer-overhang",
  cat: "slicer",
  badge: "PŘÍPRAVA TISKU",
  title: "Převisy, vrstvy a G-code",
  summary: "Než zapneš tiskárnu, uvidíš převisy a tenké stěny. Vrstvy si prohlédneš a uložíš přímo v telefonu.",
  stage: "overhang",
  steps: [
    "<b>Převisy a tenké stěny.</b> Nad modelem otevři <em>Pohled</em> a zapni <code>🔥 Analýza tisku (Převisy)</code>. Červená místa hodně visí, fialová jsou příliš tenká. Jestli model chce podpěry, řekne okno Tisk.",
    SLICER,
    LAYERS,
    "<b>G-code.</b> Soubor pro tiskárnu uloží <code>⬇ Stáhnout .gcode</code>. Do tiskárny v síti pošle díl tlačítko <em>🖨 Tisk</em> nahoře.",
    PRICE,
  ],
  tip: "Rozměr podložky bere slicer z tvé tiskárny. Vyber ji jednou v Nastavení na kartě Tiskárny.",
  action: { label: "Nastavit moji tiskárnu", screen: "settings", tab: "printers" },
  pc: {
    summary: "Než zapneš tiskárnu, uvidíš převisy a tenké stěny. Vrstvy si prohlédneš a uložíš přímo v počítači.",
    steps: [
      "<b>Převisy a tenké stěny.</b> Vlevo dole otevři <em>Zobrazení</em> a zapni <code>Analýza převisů a tenkých stěn</code>. Červená místa hodně visí, fialová jsou příliš tenká. Jestli model chce podpěry, řekne okno Tisk.",
      SLICER,
      LAYERS,
      "<b>G-code a tvůj slicer.</b> Soubor pro tiskárnu uloží <code>⬇ Stáhnout .gcode</code>. Ve svém sliceru otevřeš díl tlačítkem <em>🖨 Tisk</em> nahoře.",
      PRICE,
    ],
    tip: "Než okno Tisk cokoli odešle, díl zkontroluje.",
  },
};
