/** Fingers on the model; on a PC, the way of a workshop to another device. */
import { drawing, flow, moving, plainDrawing, pointerSvg, text, type WikiDemo, type WikiStage } from "./drawing.ts";
import { box } from "./solids.ts";

/**
 * Here x is the left edge; the texts are centred at x + 62, half the width of 124.
 */
const device = (x: number, symbol: string, title: string, note: string) =>
  `<rect x="${x}" y="24" width="124" height="94" rx="12" class="wk-card"/>${text([x + 62, 58], symbol, "wk-symbol wk-mid")}
${text([x + 62, 82], title, "wk-strong wk-mid")}${text([x + 62, 101], note, "wk-mid")}`;

/**
 * The first card ends at 138 and the second begins at 282, with the arrow between them. The file
 * label is centred at 205, the middle of the line from 148 to 262, and is drawn after the line so
 * that it covers it.
 */
const backup: WikiDemo = {
  id: "backup",
  label: "💾 Záloha a přenos",
  caption: "V Nastavení na kartě Účet stáhneš zálohu dílny a na jiném zařízení ji jedním tlačítkem obnovíš.",
  svg: drawing(
    144,
    "Animace přenosu zálohy na jiné zařízení",
    `${device(14, "🧊", "Tento počítač", "sklad a nabídky")}${flow([148, 72], 114, 1.1)}
<rect x="172" y="56" width="66" height="32" rx="8" class="wk-lit"/>${text([205, 76.5], "💾 .json", "wk-mid wk-strong")}
${device(282, "📱", "Nové zařízení", "✓ obnoveno")}`,
  ),
};

/**
 * The outer group sets the place and the inner one moves. On a single element, a transform from
 * the animation would replace the one that places it. The pointer is fixed to a finger, since
 * these gestures are shown on phones alone.
 */
const finger = (x: number, y: number, motion: string) =>
  `<g transform="translate(${x} ${y})"><g ${motion}>${pointerSvg(false)}</g></g>`;
/**
 * A delay shifts the tap within its round: 0.35 of 1.8 seconds begins at -1.45 s, which makes the
 * second tap of a double tap.
 */
const tapping = (seconds: number, delay = 0) => moving("touch-tap", seconds, delay);

/**
 * Content is drawn around x 0, the middle of the tile. Tiles are 99 wide and 103 apart, so index 3
 * starts at 315 and ends at 414, leaving 6 units on either side of the row.
 */
function tile(index: number, title: string, meaning: string, content: string): string {
  const x = 6 + index * 103;
  return `<rect x="${x}" y="6" width="99" height="120" rx="10" class="wk-card"/><g transform="translate(${x + 49.5} 0)">${content}
${text([0, 98], title, "wk-strong wk-mid")}${text([0, 115], meaning, "wk-mid")}</g>`;
}
/**
 * In the third tile the finger at x 0 sits at 38 and its neighbours at 48, as the middle finger
 * reaches further. All three share one delay and so tap as one.
 */
const touch: WikiDemo = {
  id: "touch",
  label: "👆 Dotyková gesta",
  caption: "Tah jedním prstem otáčí pohled, klepnutí dvěma je Zpět, třemi Vpřed a dvojí klepnutí na díl ho vycentruje.",
  svg: plainDrawing(
    132,
    "Animace čtyř dotykových gest",
    [
      tile(0, "1 prst", "otáčení", box([0, 52], [30, 24, 30]) + finger(0, 66, moving("touch-swing", 2.8))),
      tile(1, "2 prsty", "↶ Zpět", finger(-14, 46, tapping(2.2)) + finger(14, 40, tapping(2.2))),
      tile(2, "3 prsty", "↷ Vpřed", [-26, 0, 26].map((x) => finger(x, x ? 48 : 38, tapping(2.2, 0.5))).join("")),
      tile(
        3,
        "2× klepnout",
        "vycentruje",
        box([0, 52], [34, 26, 34], "wk-selected") + finger(0, 40, tapping(1.8)) + finger(0, 40, tapping(1.8, 0.35)),
      ),
    ].join(""),
  ),
};

/**
 * One demo for each device, so there is no second tab to choose.
 */
export const gesturesStage = (pc: boolean): WikiStage => ({ demos: [pc ? backup : touch] });
