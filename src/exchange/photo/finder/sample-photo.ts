/** For tests and benchmarks: a photo from pure numbers, in a light that grows from left to right, with noise. */
import type { Vec2 } from "../../../core/model/types.ts";
import type { ContourRequest } from "./contour-request.ts";

export type Color = readonly [number, number, number];
export const TABLE: Color = [201, 168, 119];
export const METAL: Color = [58, 70, 86];

/** `colorAt` is asked for every pixel, whose place is given in shares of the photo. */
export function samplePhoto(
  width: number,
  height: number,
  colorAt: (point: Vec2) => Color,
  noise = 14,
): ContourRequest {
  const pixels = new Uint8ClampedArray(width * height * 4);
  let random = 1;
  for (let at = 0; at < width * height; at++) {
    const column = at % width;
    const color = colorAt([column / width, Math.floor(at / width) / height]);
    random = (random * 16807) % 2147483647;
    const change = (random / 2147483647 - 0.5) * noise + (column / width) * 8;
    pixels.set([...color.map((value) => value + change), 255], 4 * at);
  }
  return { pixels, width, height, roi: { x: 0.1, y: 0.1, w: 0.8, h: 0.8 } };
}
