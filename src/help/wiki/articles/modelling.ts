/*
 * Explains the way from a sketch to a finished solid, as data for one guide card. There is one
 * list of steps, since it names commands and headings rather than places on the screen.
 */
import type { WikiArticle } from "../wiki-article.ts";

/**
 * The pc block carries nothing but a tip, because that one speaks of double-clicking and the Esc
 * key. Keep the steps free of words that fit only a finger or only a mouse, or give pc a list of
 * its own.
 */
export const modelling: WikiArticle = {
  id: "modifiers-cad",
  cat: "workshop",
  badge: "MODELOVÁNÍ",
  title: "Od skici k přesnému tělesu",
  summary: "Nakresli obrys, vytáhni ho do výšky, zaobli hrany a díl podle potřeby zkruť, ohni nebo vydlabej.",
  stage: "cad",
  steps: [
    "<b>Skica do 3D.</b> Mezi novými díly je <code>Skica → 3D</code> pro rychlý obdélník nebo kruh a <code>Tvar s kótami</code> pro libovolný obrys s přesnými délkami.",
    "<b>Zaoblení a sražení.</b> Přepni výběr na hrany, označ je a zvol <code>Zaoblit</code> nebo <code>Srazit</code>. Každý krok zůstane v historii úprav a dá se změnit.",
    "<b>Modifikátory.</b> Živé zrcadlení, zúžení, zkroucení, ohnutí i dutý plášť najdeš ve vlastnostech dílu pod nadpisem <em>Modifikátory</em>.",
    "<b>Trubka po křivce.</b> Madlo, kabel nebo hadici vytvoří <code>〰 Trubka po křivce</code> z bodů, které naklepeš do plochy.",
    "<b>Barvy, materiál a hry.</b> Barvu dílu, jednotlivých ploch i lesk změníš ve vlastnostech. Pro hry uloží <em>Export</em> obrázek PNG nebo model GLB.",
  ],
  tip: "V historii úprav můžeš místo čísla napsat parametr projektu. Pak stačí změnit jedno číslo a díly se přepočítají.",
  action: { label: "Otevřít Projekty", screen: "projects" },
  pc: { tip: "Dvojklikem na díl vybereš jeho plochu a vpravo hned vidíš, co s ní jde udělat. Esc tě vrátí zpět." },
};
