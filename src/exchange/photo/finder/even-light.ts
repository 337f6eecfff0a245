/** Takes the light of a window or a lamp out of a photo: a table that is lit from the side has another colour at each end. */
import { solveLinear } from "../../../core/model/linear-equations.ts";
import type { PhotoRegion } from "../../../core/model/types.ts";
import { type ContourRequest, colorAround, distanceOf, type Rgb } from "./contour-request.ts";

/** The light falls off smoothly, so a curved surface over the photo says how bright the table is anywhere. */
const surfaceAt = (x: number, y: number): readonly number[] => [1, x, y, x * x, x * y, y * y];
const ROUNDS = 5;
/** One pixel of so many in each direction tells enough. */
const STEP = 3;
/** How far a pixel may be from the colour that the table has there. */
const SAME_COLOR = 24;

/** Around the region lies only the table; from there on whatever has its colour in the light of the place counts, too. */
export function evenlyLit(request: ContourRequest, { x, y, w, h }: PhotoRegion): ContourRequest {
  const { pixels, width, height } = request;
  const table = colorAround(request, { x, y, w, h });
  const full = Math.max(1, table[0] + table[1] + table[2]);
  const colorOf = (at: number): Rgb => [pixels[4 * at]!, pixels[4 * at + 1]!, pixels[4 * at + 2]!];
  let factors: Float64Array = Float64Array.of(1, 0, 0, 0, 0, 0);
  const lightAt = (column: number, row: number) =>
    Math.max(
      0.1,
      surfaceAt(column / width, row / height).reduce((sum, part, i) => sum + part * factors[i]!, 0),
    );
  for (let round = 0; round < ROUNDS; round++) {
    const sums = Array.from(factors, () => new Float64Array(factors.length));
    const right = new Float64Array(factors.length);
    for (let row = 0; row < height; row += STEP) {
      for (let column = 0; column < width; column += STEP) {
        const color = colorOf(row * width + column);
        const light = lightAt(column, row);
        const isAround = column < x || row < y || column >= x + w || row >= y + h;
        const isTable = distanceOf(color, [table[0] * light, table[1] * light, table[2] * light]) < SAME_COLOR;
        if (!isTable && !(isAround && round === 0)) continue;
        const terms = surfaceAt(column / width, row / height);
        for (const [i, term] of terms.entries()) {
          right[i]! += (term * (color[0] + color[1] + color[2])) / full;
          for (const [j, other] of terms.entries()) sums[i]![j]! += term * other;
        }
      }
    }
    factors = solveLinear(sums, right) ?? factors;
  }
  const lit = pixels.slice();
  for (let at = 0; at < width * height; at++) {
    const light = lightAt(at % width, Math.floor(at / width));
    for (const channel of [0, 1, 2]) lit[4 * at + channel]! /= light;
  }
  return { ...request, pixels: lit };
}
