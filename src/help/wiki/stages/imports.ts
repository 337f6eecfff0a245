/** Parts that come from elsewhere: a STEP file, a photo, a template. */
import { chip, dragged, drawing, fileCard, flow, flying, moving, text, type WikiStage } from "./drawing.ts";
import { box, hole, raisedOutline } from "./solids.ts";

const HEIGHT = 156;

/**
 * The flight of the file and the appearance of the solid both last 4 seconds, which keeps them in
 * step round after round. A different duration for one of them would let the solid show up at the
 * wrong time.
 */
const step = `${flow([126, 76], 96, 1)}${fileCard([30, 40], "STEP", flying(4, "translateX(150px)"))}
<g ${moving("im-solid", 4)}>${box([308, 84], [74, 34, 74])}${hole([308, 84], 34, 14)}
${text([308, 143], "✓ k tisku jako STL nebo 3MF", "wk-mid wk-on")}</g>`;

/**
 * One outline serves the photographed part, the traced line and the raised solid, so the result
 * matches the photo by construction.
 */
const BRACKET =
  "M48 40H92C106 40 106 58 92 58H78V92H94C108 92 108 110 94 110H48C34 110 34 92 48 92H58V58H48C34 58 34 40 48 40Z";
/**
 * The trace is painted after the filled shape, or it would be hidden beneath it. Its pathLength of
 * 100 lets the keyframes count in hundredths of the outline, whatever its true length. Trace and
 * solid share 3.8 seconds.
 */
const photo = `<rect x="14" y="14" width="170" height="128" rx="10" fill="color-mix(in srgb, var(--warn) 14%, var(--card))"/>
<path d="${BRACKET}" fill="var(--text-3)"/><path d="${BRACKET}" class="wk-trace" pathLength="100" ${moving("im-trace", 3.8)}/>
<path d="M134 42v66M128 42h12M128 108h12" class="wk-measure"/>${text([146, 79], "50", "wk-strong")}${text([146, 94], "mm")}
<circle cx="208" cy="44" r="6" fill="var(--stock-ok)"/>${text([222, 48], "díl")}
<circle cx="208" cy="72" r="6" fill="var(--danger)"/>${text([222, 76], "pozadí")}
${flow([204, 108], 50, 1)}<g ${moving("im-solid", 3.8)}>${raisedOutline([350, 76], BRACKET, [70, 75], 18)}
${text([350, 142], "✓ přesné těleso", "wk-mid wk-on")}</g>`;

/**
 * Knob and box run with the same keyframes for 3.8 seconds, so the box widens as the knob slides
 * from 58 to 122 on a track that ends at 150. The factor 1.56 fits the label, as 80 × 1.56 is
 * about 125; a change to either number calls for the other. The box is placed by an outer group,
 * which leaves the inner one free to be scaled.
 */
const designer = `${text([20, 32], "Šířka", "wk-title")}<path d="M22 52H150" class="wk-track"/>
<g transform="translate(58 52)"><circle r="8" fill="var(--act)" ${dragged(3.8, "translateX(64px)")}/></g>
${text([20, 86], "Vůle víka 0,30 mm")}${text([20, 106], "7 konfigurátorů")}${text([20, 126], "STL nebo barevný 3MF")}
<g transform="translate(196 30)"><g ${dragged(3.8, "scaleX(1.56)")}>
<rect width="130" height="88" rx="6" class="wk-wall"/><path d="M43 8V80M87 8V80M8 44H122" class="wk-divider"/></g></g>
${chip([292, 138], "80 → 125 mm")}`;

/**
 * Takes no device flag: the drawings show no pointer and the captions name neither mouse nor
 * finger. The three scenes are constants, put together once when the module loads.
 */
export const importsStage = (): WikiStage => ({
  demos: [
    {
      id: "step",
      label: "📄 STEP → STL / 3MF",
      caption: "Soubor STEP se přímo v zařízení převede na síť, kterou můžeš upravit a uložit jako STL nebo 3MF.",
      svg: drawing(HEIGHT, "Animace převodu souboru STEP na těleso", step),
    },
    {
      id: "photo",
      label: "◎ Díl z fotky",
      caption: "Polož díl vedle pravítka, zadej jeden známý rozměr a obrys se převede do 3D.",
      svg: drawing(HEIGHT, "Animace obtažení dílu na fotce", photo),
    },
    {
      id: "designer",
      label: "📐 Parametrický Návrhář",
      caption: "Změň rozměr a krabička, šroub nebo organizér se hned přepočítá.",
      svg: drawing(HEIGHT, "Animace krabičky, která mění šířku", designer),
    },
  ],
});
