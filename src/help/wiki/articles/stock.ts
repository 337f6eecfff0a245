/*
 * Supplies the article on the stock of spools. Two steps are shared by phone and PC. The other two
 * differ: files are picked on a phone and dragged on a PC, and print notifications are explained
 * on the phone where the PC text speaks of the shared account.
 */
import type { WikiArticle } from "../wiki-article.ts";

/**
 * The three colours are described once for both devices, from enough, through the minimum, to
 * empty.
 */
const COLOURS =
  "<b>Semafor skladu.</b> Kolečko cívky je zelené, když je jí dost, oranžové na minimu a červené, když došla. Co chybí, sepíše <code>🛒 Nákup</code>.";
const DETAIL =
  "<b>Detail a sušení.</b> V detailu cívky upravíš, kolik jí zbývá. Tlačítko <code>☀ Usušeno dnes</code> zapíše sušení, níž jsou i teploty a kalibrace.";

/**
 * The minimum that the orange colour refers to is explained in the tip, which has no second
 * wording under pc.
 */
export const stock: WikiArticle = {
  id: "stock-inbox",
  cat: "business",
  badge: "SKLAD & TISK",
  title: "Cívky pod kontrolou",
  summary: "Barva ukáže, kolik filamentu zbývá. Nové cívky naskladníš z faktury nebo z fotky štítku.",
  stage: "stockZip",
  steps: [
    COLOURS,
    DETAIL,
    "<b>Chytré nahrání.</b> Fakturu v PDF, fotku štítku nebo výsledek tisku vlož na obrazovce <em>Nahrát</em>. Rozpoznané údaje před uložením zkontroluješ.",
    "<b>Tisky z oznámení.</b> Aplikace pro Android umí zachytit oznámení tiskárny. Povolíš to v Nastavení na kartě Notifikace a tisk pak jen potvrdíš.",
  ],
  tip: "Kolik kusů je minimum, si určíš v Nastavení na kartě Tiskárny.",
  action: { label: "Otevřít Sklad a Tisk", screen: "stock", tab: "spools" },
  pc: {
    steps: [
      COLOURS,
      DETAIL,
      "<b>Chytré nahrání.</b> Fakturu v PDF, fotku štítku nebo výsledek tisku přetáhni na obrazovku <em>Nahrát</em>. Rozpoznané údaje před uložením zkontroluješ.",
      "<b>Stejný sklad jako v telefonu.</b> Cívky i tisky zapsané v telefonu se se stejným účtem ukážou i tady.",
    ],
  },
};
