/** Draws a curve in the vertical plane above the bed, which becomes a tube. */

import { drawingPoint, startDrawing } from "../../core/look/drawing-canvas.ts";
import { toStep } from "../../core/model/numbers.ts";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import type { Vec2 } from "../../core/model/types.ts";
import { define } from "../../core/platform/commands.ts";
import { madeField } from "../../core/platform/controls.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, input } from "../../core/platform/elements.ts";
import { inLanguage } from "../../core/platform/i18n.ts";
import { on } from "../../core/platform/page-events.ts";
import type { EditorContext } from "../editor-context.ts";
import { checkRoom } from "../state/new-bodies.ts";
import type { ModellingTools } from "../tools-interface.ts";

const [WIDTH, HEIGHT] = [320, 220];
/**
 * Both MIDDLE (160) and BED (200) are multiples of this, so the loops in draw land exactly on the
 * two axes and can draw them thicker. One cell is 20 / 1.8, or about 11.1 mm.
 */
const GRID = 20;
/** Where the curve's origin lies on the drawing, and how large a millimetre is. */
const [MIDDLE, BED, SCALE] = [160, 200, 1.8];
/**
 * Only presses on the canvas are held to this; further ones are ignored without a message.
 */
const MAX_POINTS = 24;
const START: readonly Vec2[] = [
  [-50, 0],
  [0, 35],
  [50, 0],
];
const ARCH: readonly Vec2[] = [
  [-50, 0],
  [-30, 38],
  [0, 50],
  [30, 38],
  [50, 0],
];

export function setupTubeDialog(ctx: EditorContext, build: ModellingTools["buildTubeMeshBody"]): void {
  const box = dialog("tube-dialog");
  const canvas = byId("tube-canvas", HTMLCanvasElement);
  const closed = input("tube-closed");
  /** Millimetres to the side and above the bed; they outlive the dialog. */
  let points = START;
  const made = madeField<readonly Vec2[]>("tube-form", "points", show);

  // Redraws everything from `points` and the checkbox. Without a pen or colours it leaves quietly.
  function draw(): void {
    const { pen, color } = startDrawing(canvas, WIDTH, HEIGHT) ?? {};
    if (!pen || !color) return;
    // On a fresh path the first lineTo only sets the starting point, so no moveTo is needed.
    const line = (style: string, width: number, path: readonly Vec2[], isClosed = false) => {
      pen.beginPath();
      for (const place of path) pen.lineTo(...place);
      if (isClosed) pen.closePath();
      pen.strokeStyle = style;
      pen.lineWidth = width;
      pen.stroke();
    };
    for (let x = GRID; x < WIDTH; x += GRID)
      line(color("line"), x === MIDDLE ? 2 : 1, [
        [x, 0],
        [x, HEIGHT],
      ]);
    for (let y = GRID; y < HEIGHT; y += GRID)
      line(color("line"), y === BED ? 2 : 1, [
        [0, y],
        [WIDTH, y],
      ]);
    // Page y grows downwards, so height is subtracted: [0, 35] lands at [160, 137].
    const places = points.map(([x, y]): Vec2 => [MIDDLE + SCALE * x, BED - SCALE * y]);
    if (places.length > 1) line(color("act"), 3, places, closed.checked);
    places.forEach(([x, y], i) => {
      pen.beginPath();
      pen.arc(x, y, 5, 0, 2 * Math.PI);
      // The first point has its own colour, which shows where the curve starts.
      pen.fillStyle = color(i ? "info" : "warn");
      pen.fill();
    });
  }

  // Takes points over without reporting them to `made`; change does both, so edits made here go
  // through change.
  function show(next: readonly Vec2[]): void {
    points = next;
    byId("tube-error").textContent = "";
    draw();
  }

  function change(next: readonly Vec2[]): void {
    show(next);
    made.change(points);
  }

  // Throws when there is no room or a step fails; the submit handler turns that into the text in
  // the dialog.
  function insert(): void {
    const bodies = ctx.store.bodies();
    if (!ctx.attempt(() => checkRoom(bodies))) throw new Refusal("Projekt je plný.");
    // The curve lies in the plane z = 0 with y as height. With three bodies present, the name ends
    // in 4.
    const tube = build(
      points.map(([x, y]) => ({ x, y, z: 0 })),
      {
        name: `${inLanguage("Trubka")} ${bodies.length + 1}`,
        radius: input("tube-radius").valueAsNumber,
        wall: input("tube-wall").valueAsNumber,
        closed: closed.checked,
      },
    );
    const invalid = "Trubka překračuje limity projektu.";
    // Closing comes after the edit, so an error thrown before it leaves the dialog open with its
    // points.
    ctx.edit((list) => [...list, tube], { select: tube, frame: true, openPanel: true, invalid });
    box.close();
    ctx.toast("Trubka po křivce vložena do scény");
  }

  canvas.onpointerdown = (press) => {
    const [x, y] = drawingPoint(canvas, press, WIDTH, HEIGHT);
    // A press at (205, 110) becomes [25, 50]. One below the bed line, such as y = 210, would give
    // about -5.6 and is raised to 0.
    const point: Vec2 = [toStep((x - MIDDLE) / SCALE, 0.5), Math.max(0, toStep((BED - y) / SCALE, 0.5))];
    if (points.length < MAX_POINTS) change([...points, point]);
  };
  closed.onchange = draw;
  on("zelvorn:sharpness", () => box.open && draw());
  // On an empty list slice gives an empty list again, so no check is needed.
  button("tube-undo").onclick = () => change(points.slice(0, -1));
  button("tube-clear").onclick = () => change([]);
  button("tube-preset-arch").onclick = () => change(ARCH);
  define("tube", {
    run() {
      byId("tube-error").textContent = "";
      made.begin(points);
      openDialog(box);
      draw();
    },
  });
  byId("tube-form", HTMLFormElement).onsubmit = (event) => {
    // Otherwise the browser would submit the form itself, before an error could be shown.
    event.preventDefault();
    try {
      insert();
    } catch (error) {
      byId("tube-error").textContent = sentenceOf(error);
    }
  };
}
