/** A PC's mouse and the keys that are used most. */
import { keyText } from "../../../core/platform/command-keys.ts";
import { drawing, key, moving, type Point, text, type WikiStage } from "./drawing.ts";
import { box, turningBox } from "./solids.ts";

const HEIGHT = 172;
const KEYS_X = 24;

/**
 * One round of 6.6 seconds is shared by three parts of 2.2. Button and card with the same start
 * light up together, so the starts 0, 2.2 and 4.4 in the body have to match `2.2 * index` below.
 */
function mouse(): string {
  // The shape is drawn twice, plain and lit. The lit one has an opacity of 0 until its animation
  // shows it.
  const part = (d: string, start: number) =>
    `<path d="${d}" class="wk-raised"/><path d="${d}" class="wk-lit" opacity="0" ${moving("lit", 6.6, start)}/>`;
  // The wheel comes last because it spans 51 to 63 and so covers the inner edges of both buttons,
  // at 55 and 59.
  const body = `<rect x="20" y="22" width="74" height="112" rx="37" class="wk-card"/>
${part("M55 22A37 37 0 0 0 20 59V72H55Z", 0)}${part("M59 22A37 37 0 0 1 94 59V72H59Z", 2.2)}
${part("M57 36a6 6 0 0 1 6 6v12a6 6 0 0 1-12 0V42a6 6 0 0 1 6-6Z", 4.4)}`;
  const cube = `<g class="wk-turning" ${moving("cam-view", 6.6)}><g transform="translate(188 96)">${turningBox("cam-turn", 6.6)}</g></g>`;
  const modes = [
    ["Levé tlačítko", "otáčí pohled"],
    ["Pravé tlačítko", "posouvá pohled"],
    ["Kolečko", "přibližuje"],
  ].map(([button = "", act = ""], index) => {
    // The cards start at 14, 57 and 100. The last one ends at 138, level with the window beside
    // them.
    const y = 14 + index * 43;
    const frame = `x="276" y="${y}" width="132" height="38" rx="8"`;
    return `<rect ${frame} class="wk-card"/><rect ${frame} class="wk-lit" opacity="0" ${moving("lit", 6.6, 2.2 * index)}/>
${text([288, y + 16], button, "wk-strong")}${text([288, y + 31], act)}`;
  });
  return `${body}<rect x="110" y="14" width="152" height="124" rx="10" class="wk-window"/>${cube}${modes.join("")}
${text([210, 160], "Dvojklik na díl vybere jeho plochu.", "wk-mid wk-note")}`;
}

const PART: Point = [232, 112];

/**
 * The order counts: it gives the rows, the moment at which a key is pressed, and the label of the
 * demonstration. `as const` keeps the names literal, so that `keyText` can check them.
 */
const TOOLS = [
  ["translate", "Posun"],
  ["rotate", "Otočení"],
  ["scale", "Rozměr"],
] as const;

/**
 * A function, not a constant, so that the keys are asked for when the stage is built and not when
 * the module loads. The presses start at 0, 2 and 4 of 6 seconds; a fourth tool would need a
 * longer round.
 */
const gizmoKeys = () => `${TOOLS.map(([tool, meaning], index) => {
  const y = 22 + 46 * index;
  return `${key([KEYS_X, y], keyText(tool), moving("press", 6, 2 * index))}${text([KEYS_X + 44, y + 20], meaning)}`;
}).join("")}
<g ${moving("key-part", 6)} class="wk-turning">${box(PART, [52, 40, 52], "wk-selected")}</g>`;

/**
 * Both keys start at 0.4, so they go down as one chord. The copy begins with the place and size of
 * the plain box, which stays behind when the copy moves.
 */
const copy = `${key([KEYS_X, 70], "Ctrl", moving("press", 3.8, 0.4))}${text([KEYS_X + 58, 90], "+")}${key([KEYS_X + 72, 70], "D", moving("press", 3.8, 0.4))}
${box(PART, [40, 36, 40])}<g ${moving("key-copy", 3.8)}>${box(PART, [40, 36, 40], "wk-selected")}</g>`;

/**
 * Delete is pressed at 0.3 and the chord at 2.4 of the same 4.6 seconds in which the part goes
 * through `key-gone`. A change of one time has to be fitted to the others.
 */
const removal = `${key([KEYS_X, 30], "Delete", moving("press", 4.6, 0.3))}
${key([KEYS_X, 84], "Ctrl", moving("press", 4.6, 2.4))}${text([KEYS_X + 58, 104], "+")}${key([KEYS_X + 72, 84], "Z", moving("press", 4.6, 2.4))}
<g class="wk-shrinking" ${moving("key-gone", 4.6)}>${box([300, 100], [52, 40, 52], "wk-selected")}</g>
${text([210, 158], "Vpřed: Ctrl+Shift+Z nebo Ctrl+Y", "wk-mid wk-note")}`;

/**
 * Window, dashed frame and part share the middle x = 255. The part reaches from 30 to 128 in
 * height, so at rest it lies within the frame from 30 to 142.
 */
const centring = () => `${key([KEYS_X, 70], keyText("fit"), moving("press", 4, 0.7))}
<rect x="110" y="16" width="290" height="140" rx="10" class="wk-window"/>
<rect x="195" y="30" width="120" height="112" rx="8" stroke="var(--act)" stroke-dasharray="6 6" ${moving("glow", 4)}/>
<g ${moving("key-fit", 4)} class="wk-turning">${box([255, 100], [56, 42, 56], "wk-selected")}</g>`;

/**
 * Built anew at each call, because two of the labels contain keys that `keyText` looks up.
 */
const demos = (): WikiStage["demos"] => [
  {
    id: "mouse",
    label: "🖱️ Kamera myší",
    caption:
      "Tah levým tlačítkem mimo díl otáčí pohled, tah pravým (nebo Shift a levým) ho posouvá, kolečko přibližuje.",
    svg: drawing(HEIGHT, "Animace ovládání kamery myší", mouse()),
  },
  {
    id: "grs",
    label: `${TOOLS.map(([tool]) => keyText(tool)).join(" / ")} · Gizmo`,
    caption: "Vyber díl a zmáčkni jednu z kláves: nástroj se hned přepne na posun, otočení nebo rozměr.",
    svg: drawing(HEIGHT, "Animace kláves pro posun, otočení a rozměr", gizmoKeys()),
  },
  {
    id: "dup",
    label: "Ctrl+D · Kopie",
    caption: "Ctrl+D vytvoří přesnou kopii vybraného dílu, i několika označených dílů najednou.",
    svg: drawing(HEIGHT, "Animace kopírování dílu klávesami", copy),
  },
  {
    id: "del-undo",
    label: "Delete / Ctrl+Z",
    caption: "Delete vybraný díl smaže, Ctrl+Z ho vrátí. Vpřed jdeš klávesami Ctrl+Shift+Z nebo Ctrl+Y.",
    svg: drawing(HEIGHT, "Animace smazání dílu a návratu zpět", removal),
  },
  {
    id: "fit",
    label: `${keyText("fit")} · Vycentrovat`,
    caption: "Ztratil se model mimo obrazovku? Tahle klávesa ho vrátí doprostřed.",
    svg: drawing(HEIGHT, "Animace vycentrování modelu", centring()),
  },
];

export const shortcutsStage = (): WikiStage => ({ demos: demos() });
