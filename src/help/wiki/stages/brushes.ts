/** The sculpting brushes. */
import { drawing, moving, type Point, pointerSvg, stillDrawing, text, type WikiStage } from "./drawing.ts";

const HEIGHT = 166;
/**
 * The left half of the clay, ending at x 210, the middle of the 420 units, where its mirror image
 * joins on.
 */
const FLAT = "M30 112C70 107 90 105 126 104C160 103 180 103 210 103V150H30Z";

/**
 * Draws one half with its pointer and shows it twice. The mirroring turns x into 420 - x, so the
 * stroke at 126 appears again at 294 while the edge at 210 stays put. Both copies share their
 * animations and therefore rise together.
 */
function raising(pc: boolean): string {
  const half = `<path d="${FLAT}" class="wk-clay" ${moving("br-bump", 3.6)}/>
<g transform="translate(126 104)"><g ${moving("br-stroke", 3.6)}><ellipse rx="24" ry="8" stroke="var(--text)" stroke-width="1.5" ${moving("br-press", 3.6)}/>${pointerSvg(pc)}</g></g>`;
  return `${half}<g transform="translate(420 0) scale(-1 1)">${half}</g><path d="M210 14V150" class="wk-plane"/>
${text([218, 28], "symetrie X", "wk-note")}`;
}

const BLOCK = "M100 146V96C100 24 320 24 320 96V146Z";
/**
 * The same block is drawn twice and clipped at y 76, once below and once above, so the two pieces
 * meet exactly until the upper one moves off. The cutting line counts as 100 long through
 * pathLength, so one dash of 100 covers it whatever its real length.
 */
const trimming = `<clipPath id="wk-above"><path d="M0 0H420V76H0Z"/></clipPath><clipPath id="wk-below"><path d="M0 76H420V166H0Z"/></clipPath>
<path d="${BLOCK}" clip-path="url(#wk-below)" class="wk-clay"/>
<g ${moving("br-off", 4)} class="wk-piece"><path d="${BLOCK}" clip-path="url(#wk-above)" class="wk-clay"/></g>
<path d="M56 76H364" stroke="var(--sel)" stroke-width="2.5" stroke-dasharray="100" pathLength="100" ${moving("br-line", 4)}/>`;

/**
 * Each stroke is drawn around the origin, within 28 units to either side, so that it can be
 * centred on its card by a plain translation.
 */
const BRUSHES: readonly (readonly [name: string, stroke: string])[] = [
  ["Vytáhnout", "M-26 8C-12 8-12-12 0-12S12 8 26 8"],
  ["Zatlačit", "M-26-8C-12-8-12 12 0 12S12-8 26-8"],
  ["Vyhladit", "M-26 2C-14-4-8 6 0 2S14-2 26 2"],
  ["Tahat (Grab)", "M-26 10C-4 10-6-12 14-12M6-17L15-12 9-4"],
  ["Zploštit", "M-26 8L-15-4H15L26 8"],
  ["Rýha (Crease)", "M-26-4H-6L0 12 6-4H26"],
  ["Nafouknout", "M-26 8H-14A14 14 0 1 1 14 8H26"],
  ["Seříznout", "M-28-8H28M-18 0V12H18V0"],
];
const overview = BRUSHES.map(([name, stroke], index) => {
  // Four cards to a row: index 5 gives column 1 and row 1, so x is 110 and y is 72. The last
  // column ends at 412 and the second row at 132, which fits the 420 by 140 drawing; a ninth brush
  // would need a taller one.
  const [x, y]: Point = [8 + (index % 4) * 102, 8 + Math.floor(index / 4) * 64];
  return `<rect x="${x}" y="${y}" width="98" height="60" rx="9" class="wk-card"/>
<path d="${stroke}" transform="translate(${x + 49} ${y + 25})" stroke="var(--act)" stroke-width="2.4"/>${text([x + 49, y + 51], name, "wk-mid")}`;
}).join("");

/**
 * Just the raising demo is drawn per device, as it shows a pointer; trimming differs in its
 * caption alone.
 */
export const brushesStage = (pc: boolean): WikiStage => ({
  demos: [
    {
      id: "raise",
      label: "⬆ Vytáhnout + Symetrie",
      caption: "Štětec Vytáhnout přidává hmotu. Se symetrií X roste stejná i na druhé straně.",
      svg: drawing(HEIGHT, "Animace vytahování hmoty se symetrií", raising(pc)),
    },
    {
      id: "trim",
      label: "✂ Seříznout (Trim)",
      caption: pc
        ? "Seříznout: táhni myší rovnou čáru přes model a přečnívající část se čistě odřízne."
        : "Seříznout: táhni prstem rovnou čáru přes model a přečnívající část se čistě odřízne.",
      svg: drawing(HEIGHT, "Animace seříznutí modelu čárou", trimming),
    },
    {
      id: "all8",
      label: "🎨 Přehled 8 štětců",
      caption: "Všech osm štětců na jednom místě.",
      svg: stillDrawing(140, "Přehled osmi štětců", overview),
    },
  ],
});
