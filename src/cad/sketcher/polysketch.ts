/** The dimensioned sketcher: a person draws a closed outline, gives it exact lengths, and makes a part of it. */
import "./polysketch.css";
import { newCadBody } from "../../core/model/cad-schema.ts";
import { MAX_OUTLINE_BYTES } from "../../core/model/limits.ts";
import { counted } from "../../core/model/phrases.ts";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import type { Bodies, Vec2 } from "../../core/model/types.ts";
import { attemptNow } from "../../core/platform/attempt.ts";
import { define } from "../../core/platform/commands.ts";
import { filePicker } from "../../core/platform/controls.ts";
import { openDialog, trelmoAsk } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, input, select, showText } from "../../core/platform/elements.ts";
import { inLanguage } from "../../core/platform/i18n.ts";
import { on } from "../../core/platform/page-events.ts";
import { createWorkbench, type InProject, type Piece } from "../../core/store/workbench.ts";
import type { SketchOutline } from "../../exchange/exchange-interface.ts";
import { failureText } from "../kernel-texts.ts";
import { createShownKernel } from "../shown-kernel.ts";
import { setupSideEditor } from "./side-editor.ts";
import { closed, EMPTY, fromPoints, oneDecimal, type Sketch, stepBack } from "./sketch-edits.ts";
import { setupSketchHand } from "./sketch-hand.ts";
import { paintSketch } from "./sketch-painter.ts";
import { besideAxis, problem, recipe, type SketchUse } from "./sketch-profile.ts";
import { type SketchView, WIDTH, widthAround } from "./sketch-view.ts";

interface PolySketchHost extends InProject {
  toast(text: string): void;
  /** The step of the grid that points catch, in mm. */
  getSnap(): number;
  /** Called when a part begins to be computed; the returned function puts it into the project that was open then, or refuses. */
  startInsert(): (parts: Bodies) => void;
  /** Reads the outline in a file; without it there is no import button. */
  readOutline?: (fileName: string, text: string) => SketchOutline;
}

interface PolySketchStart {
  readonly outline?: readonly Vec2[];
  readonly mode?: SketchUse["mode"];
}

declare module "../../core/platform/page-events.ts" {
  interface PageEvents {
    /** Opens the dimensioned sketcher. */
    "trelmo:poly-sketch": PolySketchStart | undefined;
  }
}

const HINTS = {
  extrude:
    "Klikáním přidávej body. Čáry se samy srovnají vodorovně, svisle nebo pod 45° (Shift = volně). Tvar uzavřeš klikem na první bod.",
  revolve:
    "Nakresli polovinu obrysu vpravo od oranžové osy (třeba profil vázy). Otočením kolem osy vznikne rotační díl.",
};
const CREATE = { extrude: "Vytáhnout do 3D", revolve: "Otočit do 3D" };
const CLOSED =
  "Tvar je uzavřený. Klik na číslo u strany = délka, oblouk a vazby (═ vodorovně, ∥ rovnoběžně…). Roh: klik = zaoblení, tažení = posun.";

const DEFAULT_NAME = "Nakreslený díl";
const COLOR = "#4d8ada";
const SMALLEST_SPAN = 20;
const LARGEST_SPAN = 1200;

/** With what is to become of it. */
interface Drawing {
  readonly sketch: Sketch;
  readonly fields: readonly string[];
}

export function setupPolySketch(host: PolySketchHost) {
  const { toast, getSnap, startInsert, readOutline } = host;
  const box = dialog("poly-sketch-dialog");
  const canvas = byId("poly-canvas", HTMLCanvasElement);
  const mode = select("poly-mode");
  const fields = [mode, ...["poly-height", "poly-taper", "poly-angle", "poly-name"].map(input)];
  const bench = createWorkbench<Drawing, Drawing>({ pack: (drawing) => drawing, unpack: (drawing) => drawing });
  /** The project that the drawing belongs to: each has one. */
  let project = "";
  let sketch = EMPTY;
  /** What "Začít znovu" has cleared away; the way back brings it again. */
  let cleared = EMPTY;
  /** Where the outline lay before it was put beside the axis. */
  let moved: { from: Sketch; to: Sketch } | undefined;
  let span = 200;
  let busy = false;
  const kernel = createShownKernel("#poly-sketch-dialog");
  /** Counts the openings: a part that is ready late must not close a dialog that was opened anew. */
  let visit = 0;
  /** Whether this visit has begun to keep the drawing. */
  let isKept = false;

  const editor = setupSideEditor({ sketch: () => sketch, edit, redraw: paint });
  const hand = setupSketchHand({
    canvas,
    editor,
    sketch: () => sketch,
    view,
    snap: () => getSnap() || 1,
    isBusy: () => busy,
    edit,
    paint,
  });

  const use = (): SketchUse => ({
    mode: mode.value as SketchUse["mode"],
    height: input("poly-height").valueAsNumber,
    taper: input("poly-taper").valueAsNumber,
    angle: input("poly-angle").valueAsNumber,
  });
  function view(): SketchView {
    const markScale = Math.max(1, WIDTH / (canvas.clientWidth || WIDTH));
    return { span, revolve: mode.value === "revolve", markScale };
  }

  function edit(change: () => Sketch): boolean {
    return attemptNow(() => {
      sketch = change();
      draw();
      keep();
    }, toast);
  }

  function paint() {
    paintSketch(canvas, { sketch, view: view(), cursor: hand.cursor(), side: editor.side() });
  }

  function draw() {
    paint();
    const purpose = use();
    const fault = sketch.closed ? problem(sketch, purpose) : "";
    showText("poly-hint", HINTS[purpose.mode]);
    showText("poly-info", sketch.closed ? fault || CLOSED : openStatus(sketch));
    byId("poly-info").classList.toggle("invalid", Boolean(fault));
    for (const field of box.querySelectorAll<HTMLElement>("[data-poly-mode]")) {
      field.hidden = field.dataset.polyMode !== purpose.mode;
    }
    button("poly-undo").disabled = !sketch.points.length && !cleared.points.length;
    button("poly-close").disabled = sketch.closed || sketch.points.length < 3;
    const create = button("poly-create");
    create.disabled = busy || !sketch.closed || Boolean(fault);
    create.ariaBusy = String(busy);
    showText("poly-create", busy ? "Počítám…" : CREATE[purpose.mode]);
  }

  const piece = (): Piece => ({ project, id: "sketch", shape: "" });
  const drawing = (): Drawing | undefined =>
    sketch.points.length ? { sketch, fields: fields.map(({ value }) => value) } : undefined;

  /** A quick hand draws, and may leave, before the store has said what lies there. */
  function keep(): void {
    if (isKept) bench.changed();
    else bench.begin(piece(), drawing);
    isKept = true;
  }

  /** Brings the drawing that was left in this project. Whoever begins anew before it is there finds it by the way back. */
  async function bring(): Promise<void> {
    if (box.open) return;
    isKept = false;
    if (project !== host.projectId()) sketch = cleared = EMPTY;
    project = host.projectId();
    const [own, before] = [piece(), sketch];
    const left = await bench.take(own);
    const found = left?.sketch ?? EMPTY;
    if (found === before || own.project !== project) return;
    if (sketch !== before) {
      if (left) cleared = found;
      return;
    }
    // Another window goes on with what was left here, or has made its part.
    if (!left) cleared = before;
    sketch = found;
    for (const [i, field] of fields.entries()) field.value = left?.fields[i] ?? field.value;
    zoomTo(Math.max(span, widthAround(sketch.points)));
  }

  async function open({ outline, mode: wanted }: PolySketchStart = {}) {
    editor.close();
    visit++;
    hand.reset();
    const coming = bring();
    if (wanted) mode.value = wanted;
    if (outline && outline.length >= 3) {
      sketch = fromPoints(outline);
      standForMode();
      zoomTo(widthAround(sketch.points));
    }
    const name = input("poly-name");
    if (name.value === DEFAULT_NAME) name.value = inLanguage(DEFAULT_NAME);
    openDialog(box);
    draw();
    await coming;
    if (!box.open) return;
    if (wanted) mode.value = wanted;
    keep();
    draw();
  }

  /** An outline that can't turn where it lies, such as one from a file, stands beside the axis as long as it is to turn. */
  function standForMode() {
    if (mode.value !== "revolve") {
      if (sketch === moved?.to) sketch = moved.from;
    } else if (sketch.closed) {
      const to = besideAxis(sketch);
      if (to === sketch) return;
      moved = { from: sketch, to };
      sketch = to;
      zoomTo(Math.max(span, widthAround(to.points)));
    }
  }

  function zoomTo(width: number) {
    span = Math.min(LARGEST_SPAN, Math.max(SMALLEST_SPAN, width));
  }

  async function create() {
    const purpose = use();
    const fault = problem(sketch, purpose);
    if (fault) {
      toast(fault);
      return;
    }
    const started = visit;
    const [used, own] = [sketch, piece()];
    const insert = startInsert();
    busy = true;
    draw();
    try {
      const result = await kernel.analyze(recipe(sketch, purpose), { normalizeResult: true });
      const name = input("poly-name").value.trim() || inLanguage(DEFAULT_NAME);
      insert([newCadBody({ name, color: COLOR }, result)]);
      if (sketch === used) sketch = cleared = EMPTY;
      if (sketch === EMPTY || project !== own.project) bench.end(host.saved(), own);
      if (visit === started) box.close();
      else if (box.open) bench.begin(piece(), drawing);
      toast("Díl vytvořen. Rozměry a další úpravy najdeš vpravo, kroky v Historii úprav.");
    } catch (error) {
      toast(failureText(error, (reason) => `Díl nejde vytvořit: ${reason}`));
    } finally {
      busy = false;
      draw();
    }
  }

  async function importFile(file: File, read: NonNullable<typeof readOutline>) {
    try {
      if (file.size > MAX_OUTLINE_BYTES) throw new Refusal("Soubor s obrysem může mít nejvýše 10 MB.");
      const outline = read(file.name, await file.text());
      await bring();
      const question = "Rozkreslený tvar nahradí obrys ze souboru.";
      if (sketch.points.length && !(await trelmoAsk("Nahradit rozkreslený tvar?", question, "Nahradit"))) return;
      void open({ outline: outline.points });
      toast(loadedText(outline));
    } catch (error) {
      toast(sentenceOf(error));
    }
  }

  new ResizeObserver(() => box.open && paint()).observe(canvas);
  on("zelvorn:sharpness", () => box.open && paint());

  box.addEventListener("keydown", (event) => {
    if (event.key !== "Escape" || !editor.isOpen()) return;
    event.preventDefault();
    editor.close();
  });
  mode.addEventListener("input", standForMode);
  box.addEventListener("input", bench.changed);
  for (const id of ["poly-mode", "poly-height", "poly-taper", "poly-angle"]) byId(id).addEventListener("input", draw);
  button("poly-undo").onclick = () => {
    editor.close();
    edit(() => (sketch.points.length ? stepBack(sketch) : cleared));
  };
  button("poly-restart").onclick = () => {
    editor.close();
    if (sketch.points.length) cleared = sketch;
    edit(() => EMPTY);
  };
  button("poly-close").onclick = () => edit(() => closed(sketch));
  button("poly-zoom-in").onclick = () => {
    zoomTo(span / 1.5);
    paint();
  };
  button("poly-zoom-out").onclick = () => {
    zoomTo(span * 1.5);
    paint();
  };
  button("poly-create").onclick = create;
  button("poly-cancel").onclick = () => {
    if (sketch.points.length) cleared = sketch;
    sketch = EMPTY;
    bench.end();
    box.close();
  };
  // Whatever is neither made nor given up stays for the next time.
  box.addEventListener("close", () => box.open || bench.leave());
  define("dimensionedShape", { run: () => open() });
  define("revolve", { run: () => open({ mode: "revolve" }) });
  on("trelmo:poly-sketch", (start) => void open(start ?? {}));

  if (readOutline) {
    button("poly-import").hidden = false;
    filePicker("poly-import", "poly-file", (file) => void importFile(file, readOutline));
    on("trelmo:outline-file", ({ file }) => void importFile(file, readOutline));
  }
  return { open };
}

function openStatus({ points }: Sketch): string {
  if (!points.length) return "Klikni do mřížky a začni kreslit.";
  return `Bodů: ${points.length}. Uzavři tvar klikem na první (oranžový) bod.`;
}

/** What the printer can't show anyway needs no word (mm). */
const FINE = 0.15;

/** Says also what the file holds and the sketch doesn't. */
function loadedText(outline: SketchOutline): string {
  let text = sizeText(outline);
  if (!outline.isAlone) text = `${text} Díry a jiné tvary v něm nejsou.`;
  if (outline.strayed > FINE) text = `${text} Detaily jsou zjednodušené až o ${oneDecimal(outline.strayed)} mm.`;
  return text;
}

function sizeText({ points: { length }, mm, doubt }: SketchOutline): string {
  if (doubt && mm) return `Obrys načten (${counted(length, "point")}), ${doubt} – rozměry zkontroluj.`;
  if (doubt) return `Obrys načten a zmenšen na šířku 50 mm, ${doubt} – rozměry zkontroluj.`;
  return mm
    ? `Obrys načten (${counted(length, "point")}, skutečná velikost).`
    : "Obrys načten a zmenšen na šířku 50 mm – délky stran uprav klikem na čísla.";
}
