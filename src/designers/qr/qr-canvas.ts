/** What the studio draws in pixels: the code with its caption, and the caption alone as the 3D model raises it. */
import type { QrMatrix } from "../../core/model/qr-modules.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { needTruePixels } from "../../core/platform/true-pixels.ts";
import { DEFAULT_COLORS, type QrLook, QUIET_ZONE } from "./qr-svg.ts";
import { type CaptionBitmap, captionBitmap } from "./runs.ts";

/** Resizes the canvas: a module is a whole number of pixels, so that the code stays sharp. */
export function drawQrToCanvas(
  canvas: HTMLCanvasElement,
  matrix: QrMatrix,
  look: QrLook & { readonly targetSize?: number } = {},
): void {
  const { fg = DEFAULT_COLORS.fg, bg = DEFAULT_COLORS.bg, targetSize = 360 } = look;
  const caption = look.caption?.trim();
  const side = matrix.length + 2 * QUIET_ZONE;
  const module = Math.max(2, Math.floor(targetSize / side));
  const size = side * module;
  const band = caption ? Math.round(0.14 * size) : 0;
  canvas.width = size;
  canvas.height = size + band;
  const pen = penOf(canvas);
  pen.fillStyle = bg;
  pen.fillRect(0, 0, canvas.width, canvas.height);
  pen.fillStyle = fg;
  matrix.forEach((row, y) => {
    row.forEach((dark, x) => {
      if (dark) pen.fillRect((QUIET_ZONE + x) * module, (QUIET_ZONE + y) * module, module, module);
    });
  });
  if (!caption) return;
  pen.font = `700 ${Math.max(13, Math.round(0.055 * size))}px system-ui, -apple-system, sans-serif`;
  pen.textAlign = "center";
  pen.textBaseline = "middle";
  pen.fillText(caption, size / 2, size + 0.45 * band, size - 4 * module);
}

const RASTER_HEIGHT = 24;
/** Lighter pixels of a letter's soft edge count as ink. */
const INK = 115;

/** Characters of a caption that a model has room for. */
export const LONGEST_RELIEF = 26;

/** Undefined when the caption draws no ink. */
export function rasterizeCaption3D(text: string): CaptionBitmap | undefined {
  const caption = [...text.trim().toUpperCase()].slice(0, LONGEST_RELIEF).join("");
  if (!caption) return undefined;
  needTruePixels();
  const canvas = document.createElement("canvas");
  const pen = penOf(canvas);
  const font = '800 18px system-ui, -apple-system, "Segoe UI", sans-serif';
  pen.font = font;
  const width = Math.max(24, Math.min(180, Math.ceil(pen.measureText(caption).width) + 6));
  canvas.width = width;
  canvas.height = RASTER_HEIGHT;
  pen.fillStyle = "#000";
  pen.fillRect(0, 0, width, RASTER_HEIGHT);
  // A canvas that changes its size forgets the font.
  pen.font = font;
  pen.fillStyle = "#fff";
  pen.textAlign = "center";
  pen.textBaseline = "middle";
  pen.fillText(caption, width / 2, 13, width - 4);
  const { data } = pen.getImageData(0, 0, width, RASTER_HEIGHT);
  const isInked = (x: number, y: number) => data[4 * (y * width + x)]! >= INK;
  return captionBitmap(
    Array.from({ length: RASTER_HEIGHT }, (_, y) => Array.from({ length: width }, (_, x) => isInked(x, y))),
  );
}

function penOf(canvas: HTMLCanvasElement): CanvasRenderingContext2D {
  const pen = canvas.getContext("2d", { willReadFrequently: true });
  if (!pen) throw new Refusal("Obrázek se nepodařilo vytvořit.");
  return pen;
}
