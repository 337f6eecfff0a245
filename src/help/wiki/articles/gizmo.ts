/*
 * Describes moving, turning and placing a part, once for touch and once for the mouse. Nothing is
 * shared between the two step lists, because the same tools sit in different places of the two
 * layouts. Control names stand inside em or code tags, and the card inserts these strings as
 * markup.
 */
import type { WikiArticle } from "../wiki-article.ts";

/**
 * Both lists have five steps and cover the same ground in the same order, so a change to one
 * usually calls for a look at the other. The tip and the action lead to the same settings tab, one
 * by its visible name and the other by the id cad. The pc block words only the summary and the
 * steps anew.
 */
export const gizmo: WikiArticle = {
  id: "workshop-gizmo",
  cat: "workshop",
  badge: "3D DÍLNA",
  title: "Posun, otočení a přesná poloha dílu",
  summary: "Vybraný díl chytíš za barevné šipky. Když záleží na desetinách milimetru, napíšeš číslo.",
  stage: "gizmo",
  steps: [
    "<b>Dolní lišta.</b> Tlačítko <em>Přidat</em> nabízí nové díly, <em>Vybrat</em> označuje plochy a hrany a <em>Díly</em> ukáže seznam všeho v projektu.",
    "<b>Šipky u dílu.</b> Tlačítko <code>✥ ›</code> vlevo dole otevře lištu, která přepíná posun, otočení a rozměr. Pak táhni za šipku, kroužek nebo kostičku.",
    "<b>Krok a osy.</b> V téže liště mění <code>🧲</code> krok přichytávání a <code>🌐</code> přepíná osy světa a dílu.",
    "<b>Kostka a pohled.</b> Klepnutí na stěnu kostky vpravo dole srovná kameru. Mřížku, kóty nebo osu symetrie zapneš nahoře v nabídce <em>Pohled</em>.",
    "<b>Přesně na číslo.</b> Hodnotu osy zadáš v levé liště pod <em>Posun</em>. Jsou tam i tlačítka <code>⤓ Na podložku</code> a <code>⊞ Na střed</code>.",
  ],
  tip: "Krok posunu, otočení i výchozí osy si nastavíš jednou provždy v Nastavení na kartě Modelování.",
  action: { label: "Nastavení → Modelování", screen: "settings", tab: "cad" },
  pc: {
    summary:
      "Vybraný díl chytíš myší nebo za barevné šipky. Když záleží na desetinách milimetru, napíšeš číslo vpravo.",
    steps: [
      "<b>Nástroje vlevo.</b> Lišta u levého okraje přepíná výběr, posun, otočení a měřítko. Vedle ní je seznam dílů a nad ním <code>＋ Přidat díl</code>.",
      "<b>Šipky u dílu.</b> Díl můžeš chytit myší a táhnout po podložce. Za šipku ho posuneš jen po jedné ose.",
      "<b>Krok a osy.</b> V liště nad modelem mění <code>🧲</code> krok přichytávání a <code>🌐</code> přepíná osy světa a dílu.",
      "<b>Kostka a pohled.</b> Kliknutí na stěnu kostky vpravo dole srovná kameru. Mřížku, stíny nebo osu symetrie zapneš pod <em>Zobrazení</em> vlevo dole.",
      "<b>Přesně na číslo.</b> Rozměry, pozici a otočení přepíšeš vpravo v číselných polích. Jsou tam i tlačítka <code>⤓ Na podložku</code> a <code>⊞ Na střed</code>.",
    ],
  },
};
