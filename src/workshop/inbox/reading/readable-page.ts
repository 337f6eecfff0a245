/** Prepares a photo for text recognition: the page as it lies before somebody who reads it. */
import { needTruePixels } from "../../../core/platform/true-pixels.ts";
import { evenLight } from "./even-light.ts";
import { enhanceForOcr, greyLevels, ocrSize, type Part, textPart } from "./ocr-picture.ts";
import { tiltOf } from "./page-tilt.ts";
import { wipeRuledLines } from "./ruled-lines.ts";
import { unreadable } from "./unreadable.ts";

export type Picture = ImageBitmap | HTMLCanvasElement;

/** A white sheet: what is transparent in a picture becomes paper. */
export function clearCanvas(width: number, height: number): HTMLCanvasElement {
  const canvas = document.createElement("canvas");
  canvas.width = Math.max(1, Math.round(width));
  canvas.height = Math.max(1, Math.round(height));
  const context = drawing(canvas);
  context.fillStyle = "white";
  context.fillRect(0, 0, canvas.width, canvas.height);
  return canvas;
}

export function drawing(canvas: HTMLCanvasElement): CanvasRenderingContext2D {
  const context = canvas.getContext("2d", { willReadFrequently: true });
  if (!context) throw unreadable();
  return context;
}

/** Upright, and no larger than its text. */
export function readablePage(picture: Picture): HTMLCanvasElement {
  needTruePixels();
  const [width] = ocrSize(picture.width, picture.height);
  const scale = width / picture.width;
  const small = drawn(picture, scale / 2);
  const angle = -tiltOf({ width: small.width, height: small.height, levels: greyLevels(pixelsOf(small).data) });
  const whole = cleaned(drawn(picture, scale, angle));
  const part = textPart(pixelsOf(whole));
  return part.zoom > 1 ? cleaned(drawn(picture, scale, angle, part)) : whole;
}

/** `angle`: degrees by which the picture is turned about its middle. */
function drawn(picture: Picture, scale: number, angle = 0, part?: Part): HTMLCanvasElement {
  const width = picture.width * scale;
  const height = picture.height * scale;
  const { left, top, zoom, ...size } = part ?? { left: 0, top: 0, width, height, zoom: 1 };
  const canvas = clearCanvas(size.width * zoom, size.height * zoom);
  const context = drawing(canvas);
  context.imageSmoothingQuality = "high";
  context.scale(zoom, zoom);
  context.translate(width / 2 - left, height / 2 - top);
  context.rotate((angle * Math.PI) / 180);
  context.drawImage(picture, -width / 2, -height / 2, width, height);
  return canvas;
}

export const pixelsOf = (canvas: HTMLCanvasElement): ImageData =>
  drawing(canvas).getImageData(0, 0, canvas.width, canvas.height);

function cleaned(canvas: HTMLCanvasElement): HTMLCanvasElement {
  const pixels = pixelsOf(canvas);
  evenLight(pixels);
  enhanceForOcr(pixels.data);
  wipeRuledLines(pixels);
  drawing(canvas).putImageData(pixels, 0, 0);
  return canvas;
}
