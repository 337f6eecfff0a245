/** The whole way of a part, from the first shape to the customer. */
import { drawing, flow, moving, pointerSvg, text, type WikiStage } from "./drawing.ts";

const STEPS: readonly (readonly [symbol: string, title: string, first: string, second: string])[] = [
  ["📐", "Návrh", "tvary, skici,", "šablony"],
  ["🔪", "Příprava", "kontrola", "a vrstvy"],
  ["🖨", "Tisk", "tiskárna", "a cívky"],
  ["📦", "Předání", "nabídka", "a balíček"],
];
const APART = 106;

export function workflowStage(pc: boolean): WikiStage {
  const steps = STEPS.map(([symbol, title, first, second], index) => {
    const x = 8 + index * APART;
    const middle = x + 43;
    return `<rect x="${x}" y="22" width="86" height="112" rx="12" class="wk-card"/>
<rect x="${x}" y="22" width="86" height="112" rx="12" class="wk-lit" opacity="${index ? 0 : 1}" ${moving("lit", 6, 1.5 * index)}/>
${text([middle, 54], symbol, "wk-symbol wk-mid")}${text([middle, 80], title, "wk-title wk-mid")}
${text([middle, 101], first, "wk-mid")}${text([middle, 117], second, "wk-mid")}
${index ? flow([x - 18, 48], 10, 1) : ""}`;
  }).join("");
  const pointer = `<g transform="translate(80 133)"><g ${moving("wf-hand", 6)}>
<circle r="9" class="wk-ripple" ${moving("wf-click", 6)}/>${pointerSvg(pc)}</g></g>`;

  return {
    demos: [
      {
        id: "flow",
        label: "▶ Celý postup 1 → 4",
        caption: pc
          ? "Klikni a projdi cestu od návrhu přes kontrolu a tisk až k balíčku ZIP pro zákazníka."
          : "Klepni a projdi cestu od návrhu přes kontrolu a tisk až k balíčku ZIP pro zákazníka.",
        svg: drawing(156, "Animace postupu od návrhu po předání", steps + pointer),
      },
    ],
  };
}
