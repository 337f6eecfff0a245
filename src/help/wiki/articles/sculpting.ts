/*
 * Supplies the article on shaping a part with brushes, worded for fingers and for a mouse. The two
 * step lists run in parallel: they differ in how a brush is reached and how the view is turned,
 * and both end with the same constant.
 */
import type { WikiArticle } from "../wiki-article.ts";

/**
 * Ends both lists, so the promise about the mesh and the undo arrow reads the same on either
 * device.
 */
const SAFE =
  "<b>Síť se neroztrhne.</b> Štětec posouvá společné body sousedních ploch najednou a hlídá, aby se povrch nepřeklopil. Každý tah vrátíš šipkou <code>↶</code>.";

/**
 * The steps on symmetry and on the finer mesh stand in both lists as separate text, so a change to
 * one has to be repeated in the other. The kbd element with a data-key names a command and holds
 * no key itself, so the text doesn't tie the command to a certain key.
 */
export const sculpting: WikiArticle = {
  id: "sculpt-brushes",
  cat: "sculpt",
  badge: "SOCHAŘENÍ",
  title: "Tvarování štětcem",
  summary: "Figurku, rukojeť nebo kámen vymodeluješ jako z hlíny. Změny se do dílu zapíšou až tlačítkem Použít.",
  stage: "brushes",
  steps: [
    "<b>Osm štětců.</b> Vyber díl a pod <code>+ Štětce</code> vpravo zvol štětec: přidává hmotu, ubírá ji, vyhlazuje, tahá, nebo řeže rovnou čarou.",
    "<b>Symetrie.</b> Pod tlačítkem <em>Nastavení</em> zvolíš zrcadlení podle osy nebo opakování dokola 4×, 6× či 8×.",
    "<b>Jemnější síť.</b> Pro drobné detaily tam najdeš <code>✦ Zjemnit síť</code> a také velikost a sílu štětce.",
    "<b>Pohled při práci.</b> Jeden prst tvaruje, dva prsty kdykoli otáčejí a přibližují.",
    SAFE,
  ],
  tip: "Začni velkým štětcem a hrubým tvarem. Síť zjemni, až když tvar sedí.",
  action: { label: "Výchozí štětce v Nastavení", screen: "settings", tab: "cad" },
  pc: {
    steps: [
      '<b>Osm štětců.</b> Vyber díl, stiskni <kbd class="wiki-kbd" data-key="sculpt"></kbd> a vlevo zvol štětec: přidává hmotu, ubírá ji, vyhlazuje, tahá, nebo řeže rovnou čarou.',
      "<b>Symetrie.</b> Pod tlačítkem <em>Nastavení</em> zvolíš zrcadlení podle osy nebo opakování dokola 4×, 6× či 8×.",
      "<b>Jemnější síť.</b> Pro drobné detaily tam najdeš <code>✦ Zjemnit síť</code> a také velikost a sílu štětce.",
      "<b>Pohled při práci.</b> Levé tlačítko na modelu tvaruje, tah mimo model otáčí pohled a kolečko ho přibližuje.",
      SAFE,
    ],
  },
};
