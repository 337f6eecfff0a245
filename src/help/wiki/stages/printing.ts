/** What is checked before printing, and how a model becomes layers. */
import { drawing, moving, text, type WikiStage } from "./drawing.ts";

const HEIGHT = 166;

function legend(rows: readonly (readonly [mark: string, title: string, note: string])[]): string {
  return rows
    .map(([mark, title, note], index) => {
      const y = 34 + 44 * index;
      return `<circle cx="266" cy="${y}" r="6" class="${mark}"/>${text([280, y + 4], title, "wk-strong")}${text([280, y + 20], note)}`;
    })
    .join("");
}

/** A post with an arm, seen from the front: the scan comes up from the bed. */
const overhangs = `<path d="M24 146H236" class="wk-bed"/>
<path d="M56 146V40H206V68H118L92 96V146Z" class="wk-piece-front"/>
<path d="M118 68H206" class="wk-hanging" ${moving("after", 4)}/>
<g ${moving("pr-scan", 4)}><path d="M28 146H232" class="wk-beam"/><path d="M28 146H232V158H28Z" class="wk-glow"/></g>
${legend([
  ["wk-ok", "pod 45°", "bez podpěr"],
  ["wk-mild", "45–55°", "chce chlazení"],
  ["wk-bad", "nad 55°", "delší chce podpěry"],
])}`;

const LINES = Array.from({ length: 9 }, (_, index) => 128 - index * 11);
const layers = `<path d="M24 146H236" class="wk-bed"/>
<g ${moving("pr-layers", 4.4)}><path d="M58 141V40H202V141" class="wk-outer"/><path d="M67 141V40H193V141" class="wk-inner"/>
${LINES.map((y) => `<path d="M74 ${y + 9}L186 ${y}" class="wk-infill"/>`).join("")}</g>
<g transform="translate(130 34)"><g ${moving("pr-nozzle", 4.4)}><path d="M-11-22H11V-10L4 0H-4L-11-10Z" class="wk-nozzle"/></g></g>
<path d="M246 40V146" class="wk-track"/><g transform="translate(246 40)"><circle r="7" class="wk-knob" ${moving("pr-knob", 4.4)}/></g>
${legend([
  ["wk-outer-mark", "Vnější stěna", ""],
  ["wk-inner-mark", "Vnitřní stěna", ""],
  ["wk-infill-mark", "Výplň", ""],
])
  .replaceAll('cx="266"', 'cx="276"')
  .replaceAll('x="280"', 'x="290"')}`;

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
