import { CanvasTexture, SRGBColorSpace } from "three";
import type { MatCap } from "../model/preferences.ts";

const SIZE = 128;
const R = SIZE / 2;

/** The picture of a lit sphere that gives a whole surface the look of clay or steel. The caller keeps the texture. */
export function createMatCapTexture(kind: MatCap): CanvasTexture {
  const canvas = document.createElement("canvas");
  canvas.width = canvas.height = SIZE;
  const pen = canvas.getContext("2d");
  if (pen) PAINTERS[kind](pen);
  const texture = new CanvasTexture(canvas);
  texture.colorSpace = SRGBColorSpace;
  return texture;
}

const PAINTERS: Readonly<Record<MatCap, (pen: CanvasRenderingContext2D) => void>> = {
  clay: paintClay,
  metal: paintMetal,
};

type Stops = readonly (readonly [offset: number, color: string])[];

const METAL: Stops = [
  [0, "#f8fafc"],
  [0.22, "#cbd5e1"],
  [0.48, "#475569"],
  [0.72, "#1e293b"],
  [0.88, "#64748b"],
  [1, "#0f172a"],
];
const GLINT: Stops = [
  [0, "rgba(255, 255, 255, 0.92)"],
  [0.45, "rgba(186, 230, 253, 0.35)"],
  [1, "rgba(255, 255, 255, 0)"],
];
const CLAY: Stops = [
  [0, "#f6bfa6"],
  [0.28, "#d98a6c"],
  [0.62, "#a3553e"],
  [0.86, "#5c2b21"],
  [1, "#8c4b3c"],
];

function paintMetal(pen: CanvasRenderingContext2D): void {
  paintSphere(pen, 0.72 * R, 0.62 * R, 0.05 * R, METAL);
  const [x, y] = [0.68 * R, 0.56 * R];
  pen.fillStyle = withStops(pen.createRadialGradient(x, y, 1, x, y, 0.34 * R), GLINT);
  pen.fillRect(0, 0, SIZE, SIZE);
}

function paintClay(pen: CanvasRenderingContext2D): void {
  paintSphere(pen, 0.7 * R, 0.62 * R, 0.06 * R, CLAY);
  pen.beginPath();
  pen.arc(R, R, R - 3, 0.65 * Math.PI, 1.45 * Math.PI);
  pen.lineWidth = 4;
  pen.strokeStyle = "rgba(255, 224, 200, 0.38)";
  pen.stroke();
}

function paintSphere(pen: CanvasRenderingContext2D, x: number, y: number, radius: number, stops: Stops): void {
  pen.fillStyle = withStops(pen.createRadialGradient(x, y, radius, R, R, R), stops);
  pen.beginPath();
  pen.arc(R, R, R, 0, 2 * Math.PI);
  pen.fill();
}

function withStops(gradient: CanvasGradient, stops: Stops): CanvasGradient {
  for (const [offset, color] of stops) gradient.addColorStop(offset, color);
  return gradient;
}
