/*
 * Supplies the article on quotes and on handing over an order. Four steps are shared, and each
 * device adds its own last step on the ZIP package, since a phone shares it and a PC downloads it.
 */
import type { WikiArticle } from "../wiki-article.ts";

/**
 * Both lists spread these in this order, so the step on the ZIP package has to come after them to
 * stay last.
 */
const SHARED_STEPS = [
  "<b>Vzhled nabídky.</b> V Nastavení na kartě <em>Nabídky</em> vyber jednu ze čtyř šablon, barvu a logo. S vyplněným IBANem může přibýt i QR platba.",
  "<b>Náhled předem.</b> Tlačítko <code>👁 Náhled nabídky</code> ukáže, jak bude dokument vypadat, ještě než vzhled uložíš.",
  "<b>Karta zakázky.</b> U uložené nabídky zvol <code>📦 Karta</code> a přiřaď k ní 3D projekt.",
  "<b>Pojistka modelu.</b> Soubory STL a 3MF se přibalí, jen když zaškrtneš <code>Model patří zákazníkovi</code>. Jinak zůstanou u tebe.",
] as const;

/**
 * The stage value is a key of STAGES in catalogue.ts and picks the drawings.
 */
export const quotes: WikiArticle = {
  id: "quotes-zip",
  cat: "business",
  badge: "ZAKÁZKY & ZIP",
  title: "Cenová nabídka a předání zakázky",
  summary: "Nabídka s tvým logem a QR platbou, a po dokončení jeden balíček se vším, co má zákazník dostat.",
  stage: "quotesZip",
  steps: [...SHARED_STEPS, "<b>Balíček ZIP.</b> Zákazníkovi ho pošleš tlačítkem <code>📤 Sdílet ZIP</code>."],
  tip: "Sazby za elektřinu, práci a opotřebení vyplň jednou. Každá další nabídka je použije sama.",
  action: { label: "Nastavení → Nabídky", screen: "settings", tab: "quotes" },
  pc: {
    steps: [
      ...SHARED_STEPS,
      "<b>Balíček ZIP.</b> Uložíš ho tlačítkem <code>📦 Stáhnout ZIP</code> a najdeš mezi staženými soubory.",
    ],
  },
};
