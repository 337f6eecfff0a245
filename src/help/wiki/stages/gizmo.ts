/** The arrows of a selected part: moving, turning, resizing; and the cube that turns the view. */
import { keyText } from "../../../core/platform/command-keys.ts";
import { chip, dragged, drawing, moving, type Point, pointerSvg, text, type WikiStage } from "./drawing.ts";
import { arrows, box, hole, path, risingBox, turningBox } from "./solids.ts";

const HEIGHT = 172;
/**
 * The moving, turning and resizing scenes all take their positions from this point, so changing it
 * shifts part, handles and pointer together; the view cube has its own coordinates.
 */
const PART: Point = [226, 112];
const LABEL: Point = [362, 36];

/**
 * Composes four scenes as strings and then lists them with their captions. Within a scene,
 * everything that moves together has the same duration and the same shift, or the pointer would
 * drift away from what it drags.
 */
export function gizmoStage(pc: boolean): WikiStage {
  const modes = pc ? ["G · Posun", "R · Otočit", "S · Rozměr"] : ["Posun", "Otočit", "Rozměr"];
  // The motion goes to the lit button alone. Buttons stand 44 units apart, at 24, 68 and 112, so
  // the last one ends at 146, inside the height of 172.
  const modeBar = (lit: number, motion = "") =>
    modes
      .map((mode, index) => {
        const y = 24 + 44 * index;
        const isLit = index === lit;
        return `<g ${isLit ? motion : ""}><rect x="14" y="${y}" width="98" height="34" rx="8" class="${isLit ? "wk-lit" : "wk-card"}"/>
${text([63, y + 21.5], mode, `wk-mid ${isLit ? "wk-on" : ""}`)}</g>`;
      })
      .join("");
  // The place lies on the outer group and the motion on the inner one, so that the animated
  // transform doesn't replace the position. The ripple comes first in the markup and is therefore
  // painted beneath the pointer.
  const pointer = ([x, y]: Point, motion: string, ripple = "") =>
    `<g transform="translate(${x} ${y})"><g ${motion}>${ripple}${pointerSvg(pc)}</g></g>`;
  const ripple = (seconds: number) => `<circle r="9" class="wk-ripple" ${moving("click", seconds)}/>`;

  const [x, y] = PART;
  // A slide of 40 units along an axis drawn at 30 degrees: 40 × 0.866 is 34.6 across and 40 × 0.5
  // is 20 down. Part and pointer take the same value, which keeps the hand on the arrow.
  const toRight = "translate(34.6px, 20px)";
  // The ghost is outside the dragged group and marks where the part started.
  const move = `${modeBar(0, moving("glow", 4.2))}
${box(PART, [50, 44, 50], "wk-ghost")}
<g ${dragged(4.2, toRight)}>${box(PART, [50, 44, 50], "wk-selected")}
<g transform="translate(${x} ${y - 22})">${arrows(58)}</g></g>
${chip(LABEL, "X + 20 mm")}${pointer([x + 54, y + 9], dragged(4.2, toRight, "translate(60px, 34px)"), ripple(4.2))}`;

  // The ring is a level circle seen at an angle, so its height is 70 × 0.577, or 40.4. The pointer
  // starts at its lowest point and ends 45 degrees further round: 70 × 0.707 is 49.5 across, and
  // 40.4 × 0.707 less 40.4 is -11.8.
  const turn = `${modeBar(1)}
<g transform="translate(${x} ${y})"><ellipse rx="70" ry="40.4" stroke="var(--act)" stroke-width="3" stroke-dasharray="7 6" ${moving("glow", 4.2)}/>
<g class="wk-selected">${turningBox("gz-turn", 4.2)}</g></g>
${chip(LABEL, "+ 45°")}${pointer([x, y + 40.4], dragged(4.2, "translate(49.5px, -11.8px)", "translate(-40px, 14px)"))}`;

  // The box comes in two pieces because only the lid travels with the handle, while the body stays
  // outside the dragged group. The pointer rises by the same 26 units and starts at y 66, within
  // the handle, which spans 58 to 72.
  const { body, lid } = risingBox([x, y + 12], [52, 32, 52]);
  const size = `${modeBar(2)}${body}
<g ${dragged(4.2, "translateY(-26px)")}>${lid}
<g transform="translate(${x} ${y - 20})" class="wk-axis wk-y"><path d="M0 0v-22"/><rect x="-7" y="-34" width="14" height="14" rx="3"/></g></g>
${chip(LABEL, "20 → 36 mm")}${pointer([x + 2, y - 46], dragged(4.2, "translateY(-26px)", "translate(60px, 40px)"))}`;

  // The four corners lie at height 52 and 26 to each side of the middle, matching the top of the
  // cube of edge 52 drawn below, so the highlight covers that face exactly.
  const cubeTop = path([
    [-26, 52, -26],
    [26, 52, -26],
    [26, 52, 26],
    [-26, 52, 26],
  ]);
  // Two views of one part take turns, with the seen-from-above one at opacity 0 until its
  // animation shows it. The lit face of the cube runs with the same keyframes and duration, so it
  // lights up along with that view. The matrices slant the words onto the three faces, 0.866 and
  // 0.5 being the cosine and sine of 30 degrees.
  const cube = `<g ${moving("before", 4.6)}>${box([132, 104], [70, 38, 70])}${hole([132, 104], 38, 15)}</g>
<g opacity="0" ${moving("after", 4.6)}><rect x="91" y="36" width="82" height="82" class="wk-top"/>
<circle cx="132" cy="77" r="17" class="wk-hole"/>${text([132, 152], "✓ Pohled přesně shora", "wk-mid wk-on")}</g>
<g transform="translate(318 114)" class="wk-cube">${box([0, 0], [52, 52, 52])}
<path d="${cubeTop}" class="wk-lit" opacity="0" ${moving("after", 4.6)}/>
<text transform="matrix(0.866 0.5 -0.866 0.5 0 -50)">SHORA</text><text transform="matrix(0.866 0.5 0 1 -22 -10)">PŘEDU</text>
<text transform="matrix(0.866 -0.5 0 1 23 -10)">PRAVÁ</text></g>${pointer([318, 60], dragged(4.6, "none", "translate(-60px, 70px)"), ripple(4.6))}`;

  // Labels on a PC ask keyText for the key at each call, so the result holds for the moment it was
  // built.
  return {
    demos: [
      {
        id: "move",
        label: pc ? `↔ Posun (${keyText("translate")})` : "↔ Posun X/Y/Z",
        caption: pc
          ? "Klikni na červenou šipku X a táhni myší: díl se posune jen po této ose, přesně v milimetrech."
          : "Klepni na červenou šipku X a táhni prstem: díl se posune jen po této ose, přesně v milimetrech.",
        svg: drawing(HEIGHT, "Animace posunu dílu po ose X", move),
      },
      {
        id: "rotate",
        label: pc ? `↻ Otočit (${keyText("rotate")})` : "↻ Otočit",
        caption: pc
          ? "Klikni na Otočit a táhni myší po kruhu: díl se otáčí plynule po krocích 15° nebo 45°."
          : "Klepni na Otočit a táhni prstem po kruhu: díl se otáčí plynule po krocích 15° nebo 45°.",
        svg: drawing(HEIGHT, "Animace otočení dílu o 45 stupňů", turn),
      },
      {
        id: "scale",
        label: pc ? `⤢ Rozměr (${keyText("scale")})` : "⤢ Rozměr",
        caption: pc
          ? "Zmáčkni S (nebo klikni Rozměr) a táhni za úchyt na ose Y: výška dílu se mění přímo pod rukou."
          : "Klepni na Rozměr a táhni za úchyt na ose Y: výška dílu se mění přímo pod rukou.",
        svg: drawing(HEIGHT, "Animace změny výšky dílu", size),
      },
      {
        id: "viewcube",
        label: "🧊 ViewCube",
        caption: pc
          ? "Klikni na horní stěnu kostky: kamera se srovná přesně shora."
          : "Klepni na horní stěnu kostky: kamera se srovná přesně shora.",
        svg: drawing(HEIGHT, "Animace otočení pohledu navigační kostkou", cube),
      },
    ],
  };
}
