/** What is checked before printing, and how a model becomes layers. */
import { drawing, moving, text, type WikiStage } from "./drawing.ts";

const HEIGHT = 166;

/**
 * Rows are 44 apart, so three of them stand at 34, 78 and 122. The x values 266 and 280 are also
 * searched for as text by the drawing of the layers, which moves its legend to the right; if they
 * change here alone, that replacement finds nothing and says nothing.
 */
function legend(rows: readonly (readonly [color: string, title: string, note: string])[]): string {
  return rows
    .map(([color, title, note], index) => {
      const y = 34 + 44 * index;
      return `<circle cx="266" cy="${y}" r="6" fill="var(${color})"/>${text([280, y + 4], title, "wk-strong")}${text([280, y + 20], note)}`;
    })
    .join("");
}

/** A post with an arm, seen from the front: the scan comes up from the bed. */
const overhangs = `<path d="M24 146H236" class="wk-bed"/>
<path d="M56 146V40H206V68H118L92 96V146Z" class="wk-clay"/>
<path d="M118 68H206" stroke="var(--overhang)" stroke-width="7" ${moving("after", 4)}/>
<g ${moving("pr-scan", 4)}><path d="M28 146H232" stroke="var(--info)" stroke-width="2"/><path d="M28 146H232V158H28Z" fill="var(--info)" opacity="0.16"/></g>
${legend([
  ["--part", "pod 45°", "bez podpěr"],
  ["--overhang-mild", "45–55°", "chce chlazení"],
  ["--overhang", "nad 55°", "delší chce podpěry"],
])}`;

/**
 * Nine lines from the bottom up, at 128, 117 and so on to 40. Each starts 9 lower on its left, so
 * the lowest begins at 137, still above the open end of the walls at 141.
 */
const LINES = Array.from({ length: 9 }, (_, index) => 128 - index * 11);
/**
 * Layers, nozzle and knob share 4.4 seconds, so that they stay together. Nozzle and knob are
 * placed by an outer group and moved by what is inside it, which keeps a CSS transform from
 * replacing their place. The legend goes 10 to the right to make room for the track at 246, whose
 * knob reaches 253.
 */
const layers = `<path d="M24 146H236" class="wk-bed"/>
<g ${moving("pr-layers", 4.4)}><path d="M58 141V40H202V141" stroke="var(--act)" stroke-width="4"/><path d="M67 141V40H193V141" stroke="var(--info)" stroke-width="4"/>
${LINES.map((y) => `<path d="M74 ${y + 9}L186 ${y}" stroke="var(--overhang-mild)" stroke-width="3"/>`).join("")}</g>
<g transform="translate(130 34)"><g ${moving("pr-nozzle", 4.4)}><path d="M-11-22H11V-10L4 0H-4L-11-10Z" fill="var(--text-3)"/></g></g>
<path d="M246 40V146" class="wk-track"/><g transform="translate(246 40)"><circle r="7" fill="var(--act)" ${moving("pr-knob", 4.4)}/></g>
${legend([
  ["--act", "Vnější stěna", ""],
  ["--info", "Vnitřní stěna", ""],
  ["--overhang-mild", "Výplň", ""],
])
  .replaceAll('cx="266"', 'cx="276"')
  .replaceAll('x="280"', 'x="290"')}`;

/**
 * Both drawings are the same for mouse and finger. The caption of the first differs in the name of
 * the menu as well as in the verb.
 */
export const printingStage = (pc: boolean): WikiStage => ({
  demos: [
    {
      id: "scan",
      label: "🔥 Analýza převisů",
      caption: pc
        ? "Klikni v nabídce Zobrazení na analýzu převisů: plochy nad 55° se rozsvítí červeně."
        : "Klepni v nabídce Pohled na analýzu tisku: plochy nad 55° se rozsvítí červeně.",
      svg: drawing(HEIGHT, "Animace hledání převisů", overhangs),
    },
    {
      id: "slicer",
      label: "🔪 Slicer: Vrstvy & G-code",
      caption:
        "Posuvník offline sliceru ukáže stěny a výplň každé vrstvy. Jedním tlačítkem spočítáš cenu nebo stáhneš G-code.",
      svg: drawing(HEIGHT, "Animace vrstev ve sliceru", layers),
    },
  ],
});
