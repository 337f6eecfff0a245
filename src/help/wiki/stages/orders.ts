/** What the customer gets. */
import { drawing, fileCard, flying, moving, text, type WikiStage } from "./drawing.ts";

const HEIGHT = 156;

/**
 * The text's baseline lies 17.5 below the top of a plate that is 26 high, so `y` is all that
 * places a row.
 */
const locked = (y: number, name: string) =>
  `<rect x="20" y="${y}" width="86" height="26" rx="7" fill="var(--control)"/>${text([30, y + 17.5], `🔒 ${name}`)}`;
/**
 * Nothing here depends on the device, so the drawing is put together once, when the module loads.
 * The cards and the box share a cycle of 4 seconds, which keeps them in step over many rounds. The
 * box comes last, so it is painted over the cards that fly towards it; the two locked rows have no
 * movement.
 */
const packing = `${fileCard([20, 10], "HTML", flying(4, "translate(190px, 24px)", -0.4))}${fileCard([76, 10], "Péče", flying(4, "translate(150px, -10px)", 0.4))}
${locked(86, "STL")}${locked(118, "3MF")}${text([118, 108], "jen s pojistkou", "wk-note")}
<g class="wk-turning" ${moving("pack-box", 4)}><rect x="256" y="28" width="148" height="96" rx="12" class="wk-lit"/>
${text([330, 62], "📦", "wk-symbol wk-mid")}${text([330, 84], "Balíček ZIP", "wk-strong wk-mid")}${text([330, 104], "✓ pro zákazníka", "wk-mid")}</g>`;

/** Not a code that could be read: a picture of one. */
const MODULES = ["1110111", "1010101", "1110111", "0001000", "1011101", "1010011", "1110110"];
/**
 * A "1" becomes a square of 10 and a "0" nothing: the row "0001000" gives one square at 30, 30.
 * Seven of them make 70, which leaves a margin of 10 on the paper of 90.
 */
const code = MODULES.flatMap((row, y) =>
  [...row].map((dark, x) => (dark === "1" ? `<rect x="${x * 10}" y="${y * 10}" width="10" height="10"/>` : "")),
).join("");
/**
 * Names begin at 58 and prices are placed at 244, the same two ends as the line above the total.
 */
const row = (y: number, name: string, price: string, kind = "") =>
  `${text([58, y], name, `wk-ink ${kind}`)}${text([244, y], price, `wk-ink wk-end ${kind}`)}`;
/**
 * The total is written by hand: 46 + 8 + 120 = 174. Whoever changes a price has to change it, too.
 */
const quote = `<rect x="40" y="10" width="222" height="160" rx="5" fill="var(--paper)"/>
${text([58, 36], "Cenová nabídka", "wk-ink wk-ink-title")}${row(58, "Držák, 2 ks", "")}${row(78, "Materiál", "46 Kč")}${row(95, "Elektřina", "8 Kč")}${row(112, "Práce", "120 Kč")}
<path d="M58 121H244" stroke="var(--paper-line)"/>${row(139, "Celkem", "174 Kč", "wk-ink-title")}
<g class="wk-turning" ${moving("pack-box", 3.6)}><rect x="296" y="18" width="90" height="90" rx="8" fill="var(--paper)"/><g transform="translate(306 28)" fill="var(--paper-text)" shape-rendering="crispEdges">${code}</g></g>
${text([341, 128], "QR platba", "wk-strong wk-mid")}${text([341, 145], "stačí IBAN", "wk-mid")}`;

export const ordersStage = (): WikiStage => ({
  demos: [
    {
      id: "zip",
      label: "📦 Předávací ZIP & Pojistka",
      caption: "Zdrojové modely zůstanou chráněné, dokud nezaškrtneš pojistku.",
      svg: drawing(HEIGHT, "Animace balení předávacího balíčku", packing),
    },
    {
      id: "quote",
      label: "🧾 Nabídka PDF & QR Platba",
      caption: "Jedna ze čtyř šablon s logem a IBANem: nabídka s rozpisem a funkční QR platbou.",
      svg: drawing(HEIGHT, "Animace nabídky s QR platbou", quote),
    },
  ],
});
