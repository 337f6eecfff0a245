/** Spools in stock, and files that find their place by themselves. */
import { drawing, fileCard, flow, flying, moving, text, type WikiStage } from "./drawing.ts";

const HEIGHT = 156;

/**
 * The same line is drawn twice: the full bar below, and above it the rest that `st-left` animates.
 */
const spool = `<circle cx="78" cy="74" r="50" class="wk-raised"/><circle cx="78" cy="74" r="38" class="wk-thread"/><circle cx="78" cy="74" r="14" fill="var(--control-hover)"/>
${text([156, 36], "PETG · Černá", "wk-title")}
<path d="M160 60H396" class="wk-bar"/><path d="M160 60H396" class="wk-left" ${moving("st-left", 5.4)}/>`;
const levels = [
  ["--stock-ok", "dost"],
  ["--stock-min", "na minimu"],
  ["--stock-empty", "vyprodáno"],
]
  .map(([color, title = ""], index) => {
    // The gaps are uneven because the words differ in length: the dots stand at 164, 238 and 328.
    // A further level needs its own offset here, or its x becomes NaN.
    const x = 164 + [0, 74, 164][index]!;
    return `<circle cx="${x}" cy="88" r="5.5" fill="var(${color})"/>${text([x + 11, 92.5], title)}`;
  })
  .join("");
/**
 * The sign for an empty shelf runs in the same 5.4 seconds as the bar, so that it keeps its moment
 * in each round.
 */
const semaphore = `${spool}${levels}
<g ${moving("st-empty", 5.4)}><rect x="156" y="110" width="62" height="28" rx="8" fill="var(--danger-soft)" stroke="var(--stock-empty)"/>${text([187, 128.5], "0 ks", "wk-mid wk-strong")}
${text([230, 128.5], "→ Nákupní seznam")}</g>`;

/**
 * The flow is painted first and lies under the cards, the box last and over them. Two cards fly
 * and STEP stays where it is. The box shares their 4.2 seconds; its three spools are plain text,
 * not counted from the cards.
 */
const inbox = `${flow([132, 74], 96, 1)}
${fileCard([20, 12], "PDF", flying(4.2, "translate(190px, 24px)", -0.4))}${fileCard([76, 56], "PETG", flying(4.2, "translate(150px, -10px)", 0.4))}${fileCard([20, 84], "STEP")}
<g class="wk-turning" ${moving("pack-box", 4.2)}><rect x="256" y="28" width="148" height="92" rx="12" class="wk-lit"/>
${text([330, 62], "📥", "wk-symbol wk-mid")}${text([330, 84], "Nahrát a roztřídit", "wk-strong wk-mid")}${text([330, 104], "✓ 3 cívky na skladě", "wk-mid")}</g>`;

export const workshopStage = (): WikiStage => ({
  demos: [
    {
      id: "semafor",
      label: "🧵 Semafor skladu",
      caption: "Zelená znamená dost, oranžová minimum a blikající červená 0 kusů.",
      svg: drawing(HEIGHT, "Animace ubývající cívky", semaphore),
    },
    {
      id: "inbox",
      label: "📥 Chytré Nahrát (PDF/Štítek)",
      caption: "Obrazovka Nahrát pozná druh souboru sama: cívky naskladní a díl otevře.",
      svg: drawing(HEIGHT, "Animace třídění souborů", inbox),
    },
  ],
});
