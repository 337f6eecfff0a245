/*
 * Supplies the text of the introductory article in two wordings, one for a phone and one for a PC.
 * Steps that read the same on both are constants which both lists take. The steps on the library
 * and on uploading are written twice, since a phone user taps a menu button and a PC user opens a
 * menu or drags files in. The guide resolves the article for the current device before it filters
 * and draws it.
 */
import type { WikiArticle } from "../wiki-article.ts";

/**
 * First in both step lists, so an edit here changes the phone and the PC text together.
 */
const PROJECTS =
  "<b>Projekty.</b> Začni tlačítkem <code>＋ Nový projekt</code>. Velký návrh rozdělíš v nabídce jeho karty tlačítkem <code>＋ Podprojekt</code>.";
const DESIGNER =
  "<b>Návrhář.</b> Krabičku, květináč nebo šroub nemusíš kreslit: na obrazovce <em>Návrhář</em> stačí zadat rozměry.";
const STOCK = "<b>Tisk a sklad.</b> Obrazovka <em>Tisk</em> hlídá cívky, zapisuje tisky a počítá cenové nabídky.";

/**
 * The pc block rewords just the summary, steps and tip; title, stage and action are given once for
 * both devices.
 */
export const quickstart: WikiArticle = {
  id: "quickstart",
  cat: "start",
  badge: "ZÁKLAD",
  title: "Od nápadu k hotovému dílu",
  summary: "Celá cesta v jedné aplikaci: díl navrhneš, zkontroluješ, vytiskneš a předáš. Stačí telefon.",
  stage: "workflow",
  steps: [
    PROJECTS,
    DESIGNER,
    "<b>Knihovna.</b> Díly, které se hodí znovu, ulož v projektu z nabídky <code>⋯</code> a odtud je vložíš i do jiného.",
    STOCK,
    "<b>Chytré nahrání.</b> Fakturu, štítek cívky nebo model vlož na obrazovce <em>Nahrát</em>. Aplikace sama pozná, kam patří.",
  ],
  tip: "Všechno se ukládá samo do telefonu. Se stejným účtem najdeš svoje projekty i na počítači.",
  action: { label: "Otevřít Projekty", screen: "projects" },
  pc: {
    summary:
      "Celá cesta v jedné aplikaci: díl navrhneš, zkontroluješ, vytiskneš a předáš. Na PC máš nabídky, panely i klávesy.",
    steps: [
      PROJECTS,
      DESIGNER,
      "<b>Knihovna.</b> Díly, které se hodí znovu, ulož v projektu z nabídky <em>Soubor</em> a odtud je vložíš i do jiného.",
      STOCK,
      "<b>Soubory myší.</b> Model STL nebo STEP přetáhni ze složky rovnou do okna. Faktury a štítky patří na obrazovku <em>Nahrát</em>.",
    ],
    tip: "Všechno se ukládá samo do počítače. Se stejným účtem najdeš svoje projekty i v telefonu.",
  },
};
