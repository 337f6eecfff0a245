/** One sliced layer, seen from above on the printer's bed. */
import type { BedPath, SliceResult } from "../printing-interface.ts";

/**
 * The dialog also sets these colours on its elements whose `data-line` names a key, so a renamed
 * key must change there too.
 */
export const LINE_COLORS = { brim: "#475569", infill: "#f59e0b", inner: "#38bdf8", outer: "#2dd4bf" };
const BACKGROUND = "#0a121d";
const GRID = "#19283c";
const GRID_MM = 25;
const MARGIN = 14;

/** An index beyond the layers shows the nearest one. On sharp displays the canvas has `density` pixels for each one drawn. */
export function drawSlicedLayer(
  canvas: HTMLCanvasElement,
  { layers, bed }: Pick<SliceResult, "layers" | "bed">,
  index: number,
  density = 1,
): void {
  // Without layers the upper limit is -1, which finds nothing, and the function returns before it
  // touches the canvas.
  const layer = layers[Math.min(Math.max(index, 0), layers.length - 1)];
  const drawing = canvas.getContext("2d");
  if (!layer || !drawing) return;
  const [width, height] = [canvas.width / density, canvas.height / density];
  // The smaller ratio keeps the whole bed in view and its shape true: a canvas 320 wide leaves 292
  // between the margins, so a bed of 200 × 200 mm gets 1.46 per mm.
  const scale = Math.min((width - 2 * MARGIN) / bed.x, (height - 2 * MARGIN) / bed.z);
  const left = (width - bed.x * scale) / 2;
  const top = (height - bed.z * scale) / 2;
  // This replaces the transform instead of adding to it, so drawing on the same canvas again
  // doesn't multiply the density.
  drawing.setTransform(density, 0, 0, density, 0, 0);
  drawing.fillStyle = BACKGROUND;
  drawing.fillRect(0, 0, width, height);

  /** The front edge of the bed is at the bottom. */
  const to = (step: "moveTo" | "lineTo", x: number, y: number) =>
    drawing[step](left + x * scale, top + (bed.z - y) * scale);
  const stroke = (color: string, lineWidth: number, draw: () => void) => {
    drawing.strokeStyle = color;
    drawing.lineWidth = lineWidth;
    drawing.beginPath();
    draw();
    drawing.stroke();
  };
  const strokeLoops = (color: string, lineWidth: number, loops: readonly BedPath[]) => {
    for (const loop of loops) {
      stroke(color, lineWidth, () => {
        for (let i = 0; i < loop.length; i += 2) to(i ? "lineTo" : "moveTo", loop[i]!, loop[i + 1]!);
        drawing.closePath();
      });
    }
  };

  stroke(GRID, 1, () => drawing.rect(left, top, bed.x * scale, bed.z * scale));
  stroke(GRID, 1, () => {
    for (let x = GRID_MM; x < bed.x; x += GRID_MM) {
      to("moveTo", x, 0);
      to("lineTo", x, bed.z);
    }
    for (let y = GRID_MM; y < bed.z; y += GRID_MM) {
      to("moveTo", 0, y);
      to("lineTo", bed.x, y);
    }
  });
  strokeLoops(LINE_COLORS.brim, 1.2, layer.brim);
  stroke(LINE_COLORS.infill, 1.2, () => {
    // Four numbers make one line: at i = 0 it starts, at i = 2 it ends, and i = 4 starts the next
    // one without joining them.
    for (let i = 0; i < layer.infill.length; i += 2) {
      to(i % 4 ? "lineTo" : "moveTo", layer.infill[i]!, layer.infill[i + 1]!);
    }
  });
  strokeLoops(LINE_COLORS.inner, 1.5, layer.inner);
  // Outer walls come last, so that they stay visible where lines overlap.
  strokeLoops(LINE_COLORS.outer, 2, layer.outer);
}
