/*
 * Supplies the article on mouse control and keyboard shortcuts, shown on a PC alone. A grid of
 * short cards comes from its own table, and the steps explain the same commands in sentences. Both
 * write some keys out and name others by command, so a command's name has to match in the two
 * places.
 */
import type { ShortcutRow, WikiArticle } from "../wiki-article.ts";

/**
 * An array of keys is a fixed combination, such as Ctrl and Z, while a plain string such as fit is
 * the name of a command. The summary below speaks of eight shortcuts, so its wording depends on
 * the length of this table.
 */
const PC_SHORTCUT_CARDS: readonly ShortcutRow[] = [
  { keys: ["Ctrl", "Z"], desc: "Zpět (Undo)" },
  { keys: ["Ctrl", "Shift", "Z"], desc: "Vpřed (i Ctrl+Y)" },
  { keys: ["Ctrl", "D"], desc: "Duplikovat díl" },
  { keys: ["Delete"], desc: "Smazat díl" },
  { keys: "fit", desc: "Vycentrovat model" },
  { keys: "translate", desc: "Gizmo: Posun" },
  { keys: "rotate", desc: "Gizmo: Otočení" },
  { keys: "scale", desc: "Gizmo: Rozměr" },
];

/**
 * With pcOnly set, the guide drops the article on a phone before resolving it, which is why there
 * is no separate pc wording here.
 */
export const shortcuts: WikiArticle = {
  id: "pc-shortcuts",
  cat: "shortcuts",
  pcOnly: true,
  badge: "PC · MYŠ & ZKRATKY",
  title: "Myš a klávesové zkratky",
  summary: "Myší ovládáš pohled i díly, klávesami přepínáš nástroje. S těmihle osmi zkratkami půjde všechno rychleji.",
  stage: "pcShortcuts",
  shortcutGrid: PC_SHORTCUT_CARDS,
  steps: [
    "<b>Kamera myší.</b> Tahem levým tlačítkem mimo díl otáčíš pohled, tahem pravým ho posouváš a kolečkem přibližuješ.",
    '<b>Zpět a vpřed.</b> Úpravu vrátíš klávesami <kbd class="wiki-kbd">Ctrl</kbd> + <kbd class="wiki-kbd">Z</kbd> a obnovíš klávesami <kbd class="wiki-kbd">Ctrl</kbd> + <kbd class="wiki-kbd">Y</kbd>.',
    '<b>Kopie, mazání, celý model.</b> Vybraný díl zkopíruje <kbd class="wiki-kbd">Ctrl</kbd> + <kbd class="wiki-kbd">D</kbd> a smaže <kbd class="wiki-kbd">Delete</kbd>. Ztracený model vrátí na obrazovku <kbd class="wiki-kbd" data-key="fit"></kbd>.',
    '<b>Nástroje pro díl.</b> Posun, otočení a měřítko přepneš klávesami <kbd class="wiki-kbd" data-key="translate"></kbd> <kbd class="wiki-kbd" data-key="rotate"></kbd> <kbd class="wiki-kbd" data-key="scale"></kbd>. Pak táhni za šipku, kroužek nebo kostičku u dílu.',
    "<b>Při psaní zkratky čekají.</b> Dokud píšeš do pole nebo je otevřené okno, klávesy patří textu. Vlastní si zvolíš v nabídce <em>Nápověda</em>.",
  ],
  tip: "Pravé tlačítko myši na dílu otevře nabídku úprav, které s ním jdou udělat.",
  action: { label: "Otevřít Projekty a vyzkoušet", screen: "projects" },
};
