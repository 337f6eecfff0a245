/** The dimensioned sketcher: a person draws a closed outline, gives it exact lengths, and makes a part of it. */
import "./polysketch.css";
import { cadBody } from "../../core/model/cad-schema.ts";
import { toStep } from "../../core/model/numbers.ts";
import type { Bodies, Vec2 } from "../../core/model/types.ts";
import { button, byId, dialog, input, onPress, select } from "../../core/platform/elements.ts";
import { on } from "../../core/platform/page-events.ts";
import { createCADClient } from "../cad-client.ts";
import type { CadClient } from "../cad-interface.ts";
import { drawingPoint, oncePerFrame } from "../drawing-canvas.ts";
import { setupSideEditor } from "./side-editor.ts";
import {
  closed,
  EMPTY,
  fromPoints,
  nextPoint,
  type Sketch,
  stepBack,
  withCornerAt,
  withPoint,
} from "./sketch-edits.ts";
import { paintSketch } from "./sketch-painter.ts";
import { problem, recipe, type SketchUse } from "./sketch-profile.ts";
import { closesAt, HEIGHT, pressed, type SketchView, toDrawing, toMillimetres, WIDTH } from "./sketch-view.ts";

export interface PolySketchOptions {
  toast(text: string): void;
  /** The step of the grid that points catch, in mm. */
  getSnap(): number;
  /** Called when a part begins to be computed; the answer puts it into the project that was open then, or refuses. */
  startInsert(): (parts: Bodies) => void;
  /** Reads outlines from files; without it there is no import button. */
  outlines?: OutlineFiles;
}

export interface OutlineFiles {
  outlineFromSVG(text: string): ImportedOutline;
  outlineFromDXF(text: string): ImportedOutline;
  simplify(points: readonly Vec2[], max?: number): readonly Vec2[];
  /** Places the outline in the sketch, `width` mm wide or in its own size. */
  normalizeOutline(points: readonly Vec2[], width?: number): readonly Vec2[];
}

interface ImportedOutline {
  readonly points: readonly Vec2[];
  /** Whether the numbers are millimetres. */
  readonly mm: boolean;
}

export interface PolySketchStart {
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
/** A finger misses by more than a mouse. */
const TOUCH_REACH = 1.5;
/** A corner that moved less was only pressed. */
const DRAG_START = 4;

interface Drag {
  readonly corner: number;
  readonly press: Vec2;
  /** Every move starts from here, so that the solver's small errors don't add up. */
  readonly from: Sketch;
  moved: boolean;
}

export function setupPolySketch({ toast, getSnap, startInsert, outlines }: PolySketchOptions) {
  const box = dialog("poly-sketch-dialog");
  const canvas = byId("poly-canvas", HTMLCanvasElement);
  const mode = select("poly-mode");
  let sketch = EMPTY;
  let cursor: Vec2 | undefined;
  let span = 200;
  let drag: Drag | undefined;
  let busy = false;
  let cad: CadClient | undefined;
  /** Counts the openings: a part that is ready late must not close a dialog that was opened anew. */
  let visit = 0;

  const editor = setupSideEditor({ sketch: () => sketch, edit, redraw: draw });

  const use = (): SketchUse => ({
    mode: mode.value as SketchUse["mode"],
    height: input("poly-height").valueAsNumber,
    taper: input("poly-taper").valueAsNumber,
    angle: input("poly-angle").valueAsNumber,
  });
  const view = (): SketchView => ({
    span,
    revolve: mode.value === "revolve",
    markScale: Math.max(1, WIDTH / (canvas.clientWidth || WIDTH)),
  });

  function edit(change: () => Sketch): boolean {
    try {
      sketch = change();
    } catch (error) {
      // A refusal is a plain error with a message for the person; anything else is a fault of ours.
      if (!(error instanceof Error) || error.constructor !== Error) throw error;
      toast(error.message);
      return false;
    }
    draw();
    return true;
  }

  function draw() {
    const purpose = use();
    const fault = sketch.closed ? problem(sketch, purpose) : "";
    paintSketch(canvas, { sketch, view: view(), cursor, side: editor.side() });
    byId("poly-hint").textContent = HINTS[purpose.mode];
    byId("poly-info").textContent = sketch.closed ? fault || CLOSED : openStatus(sketch);
    byId("poly-info").classList.toggle("invalid", Boolean(fault));
    for (const field of box.querySelectorAll<HTMLElement>("[data-poly-mode]")) {
      field.hidden = field.dataset.polyMode !== purpose.mode;
    }
    button("poly-undo").disabled = !sketch.points.length;
    button("poly-close").disabled = sketch.closed || sketch.points.length < 3;
    const create = button("poly-create");
    create.disabled = busy || !sketch.closed || Boolean(fault);
    create.ariaBusy = String(busy);
    create.textContent = busy ? "Počítám…" : CREATE[purpose.mode];
  }

  function open({ outline, mode: wanted }: PolySketchStart = {}) {
    editor.close();
    visit++;
    cursor = drag = undefined;
    sketch = EMPTY;
    if (wanted) mode.value = wanted;
    if (outline && outline.length >= 3) {
      sketch = fromPoints(outline);
      zoomTo(2.6 * Math.max(...sketch.points.flat().map(Math.abs)));
    }
    if (!box.open) box.showModal();
    draw();
  }

  function zoomTo(width: number) {
    span = Math.min(LARGEST_SPAN, Math.max(SMALLEST_SPAN, width));
  }

  // Drawing
  const position = (event: PointerEvent) => drawingPoint(canvas, event, WIDTH, HEIGHT);
  const reachOf = ({ pointerType }: PointerEvent) => (pointerType === "mouse" ? 1 : TOUCH_REACH);
  const placed = (event: PointerEvent) =>
    nextPoint(sketch, toMillimetres(view(), position(event)), {
      snap: getSnap() || 1,
      free: event.shiftKey,
      revolve: mode.value === "revolve",
    });

  function close() {
    cursor = undefined;
    edit(() => closed(sketch));
  }

  function press(event: PointerEvent) {
    if (busy || drag || !event.isPrimary || event.button !== 0) return;
    if (editor.isOpen()) {
      editor.close();
      return;
    }
    const at = position(event);
    const target = pressed(sketch, view(), at, reachOf(event));
    switch (target.what) {
      case "close":
        return close();
      case "plane":
        return addPoint(event);
      case "side":
      case "corner":
        return editor.open(target.what, target.i, at);
      case "hold":
        canvas.setPointerCapture(event.pointerId);
        drag = { corner: target.i, press: at, from: sketch, moved: false };
    }
  }

  function addPoint(event: PointerEvent) {
    const point = placed(event);
    if (closesAt(sketch, view(), toDrawing(view(), point))) close();
    else edit(() => withPoint(sketch, point));
  }

  function move(event: PointerEvent) {
    if (drag) dragCorner(drag, event);
    else if (!sketch.closed && !editor.isOpen() && !busy) {
      cursor = placed(event);
      draw();
    }
  }

  function dragCorner(held: Drag, event: PointerEvent) {
    const at = position(event);
    held.moved ||= Math.hypot(at[0] - held.press[0], at[1] - held.press[1]) >= DRAG_START;
    if (!held.moved) return;
    const step = event.shiftKey ? 0 : getSnap() || 1;
    const [x, z] = toMillimetres(view(), at);
    const next = withCornerAt(held.from, held.corner, [toStep(x, step), toStep(z, step)]);
    if (!next) return;
    sketch = next;
    draw();
  }

  const moves = oncePerFrame(move);
  function release() {
    moves.finish();
    const held = drag;
    drag = undefined;
    if (held && !held.moved) editor.open("corner", held.corner, held.press);
  }
  function cancel() {
    moves.drop();
    if (drag) sketch = drag.from;
    drag = undefined;
    draw();
  }

  // Creating the part
  async function create() {
    const purpose = use();
    const fault = problem(sketch, purpose);
    if (fault) {
      toast(fault);
      return;
    }
    const started = visit;
    const insert = startInsert();
    busy = true;
    draw();
    try {
      cad ??= createCADClient();
      const result = await cad.analyze(recipe(sketch, purpose), { normalizeResult: true });
      const name = input("poly-name").value.trim() || DEFAULT_NAME;
      insert([cadBody({ id: crypto.randomUUID(), name, color: COLOR }, result)]);
      if (visit === started) box.close();
      toast("Díl vytvořen. Rozměry a další úpravy najdeš vpravo, kroky v Historii úprav.");
    } catch (error) {
      toast(`Díl nejde vytvořit: ${(error as Error).message}`);
    } finally {
      busy = false;
      draw();
    }
  }

  async function importFile(file: File, { outlineFromDXF, outlineFromSVG, simplify, normalizeOutline }: OutlineFiles) {
    try {
      const text = await file.text();
      const { points, mm } = /\.dxf$/i.test(file.name) ? outlineFromDXF(text) : outlineFromSVG(text);
      const outline = normalizeOutline(simplify(points, 150), mm ? undefined : 50);
      open({ outline });
      toast(
        mm
          ? `Obrys načten (${outline.length} bodů, skutečná velikost).`
          : "Obrys načten a zmenšen na šířku 50 mm – délky stran uprav klikem na čísla.",
      );
    } catch (error) {
      toast((error as Error).message);
    }
  }

  canvas.onpointerdown = press;
  canvas.onpointermove = moves.add;
  canvas.onpointerup = release;
  canvas.onpointercancel = cancel;
  canvas.onpointerleave = () => {
    if (drag) return;
    moves.drop();
    cursor = undefined;
    draw();
  };
  // Else the press would take the focus from the field that it has just opened.
  canvas.onmousedown = (event) => event.preventDefault();
  new ResizeObserver(() => box.open && draw()).observe(canvas);

  box.addEventListener("keydown", (event) => {
    if (event.key !== "Escape" || !editor.isOpen()) return;
    event.preventDefault();
    editor.close();
  });
  for (const id of ["poly-mode", "poly-height", "poly-taper", "poly-angle"]) byId(id).addEventListener("input", draw);
  button("poly-undo").onclick = () => {
    editor.close();
    edit(() => stepBack(sketch));
  };
  button("poly-restart").onclick = () => {
    editor.close();
    edit(() => EMPTY);
  };
  button("poly-close").onclick = close;
  button("poly-zoom-in").onclick = () => {
    zoomTo(span / 1.5);
    draw();
  };
  button("poly-zoom-out").onclick = () => {
    zoomTo(span * 1.5);
    draw();
  };
  button("poly-create").onclick = create;
  onPress("poly-sketch-open", () => open());
  onPress("revolve-open", () => open({ mode: "revolve" }));
  on("trelmo:poly-sketch", (start) => open(start ?? {}));

  if (outlines) {
    const chooser = input("poly-file");
    button("poly-import").hidden = false;
    button("poly-import").onclick = () => chooser.click();
    chooser.onchange = () => {
      const file = chooser.files?.[0];
      // The same file can be chosen again.
      chooser.value = "";
      if (file) void importFile(file, outlines);
    };
    on("trelmo:outline-file", ({ file }) => void importFile(file, outlines));
  }
  return { open };
}

function openStatus({ points }: Sketch): string {
  if (!points.length) return "Klikni do mřížky a začni kreslit.";
  return `Bodů: ${points.length}. Uzavři tvar klikem na první (oranžový) bod.`;
}
