/** What every drawing on a canvas needs: sharp lines in units of its own, and the page's colours. */
import "./drawing-canvas.css";
import type { Vec2 } from "../model/types.ts";

export interface Drawing {
  readonly pen: CanvasRenderingContext2D;
  readonly font: string;
  /** A colour token of the style sheets, without the leading dashes. */
  color(token: string): string;
}

/** Clears the canvas and returns a pen for `width` × `height` units, whatever the size it is shown at. */
export function startDrawing(canvas: HTMLCanvasElement, width: number, height: number): Drawing | undefined {
  const pen = canvas.getContext("2d");
  if (!pen) return undefined;
  const pixels = Math.round(canvas.clientWidth * devicePixelRatio) || width;
  if (canvas.width !== pixels) {
    canvas.width = pixels;
    canvas.height = Math.round((pixels * height) / width);
  }
  pen.setTransform(pixels / width, 0, 0, pixels / width, 0, 0);
  pen.clearRect(0, 0, width, height);
  const styles = getComputedStyle(canvas);
  return { pen, font: styles.fontFamily, color: (token) => styles.getPropertyValue(`--${token}`) };
}

/** Where a pointer stands, in the units of a drawing. */
export function drawingPoint(canvas: HTMLElement, pointer: PointerEvent, width: number, height: number): Vec2 {
  const box = canvas.getBoundingClientRect();
  return [((pointer.clientX - box.left) * width) / box.width, ((pointer.clientY - box.top) * height) / box.height];
}

export function strokeLine(pen: CanvasRenderingContext2D, from: Vec2, to: Vec2): void {
  pen.beginPath();
  pen.moveTo(...from);
  pen.lineTo(...to);
  pen.stroke();
}
