/** What is asked of the outline finder, and the checks and first guesses that need no image library. */
import { isWholeWithin, isWithin } from "../../../core/model/checks.ts";
import { Refusal } from "../../../core/model/refusal.ts";
import type { PhotoRegion, Vec2 } from "../../../core/model/types.ts";

/** Places are shares of the photo's width and height. */
interface Mark {
  readonly x: number;
  readonly y: number;
}

export interface ContourRequest {
  /** Red, green, blue and opacity of each pixel, row by row. */
  readonly pixels: Uint8ClampedArray<ArrayBuffer>;
  readonly width: number;
  readonly height: number;
  /** Holds the whole part and some background around it. */
  readonly roi: PhotoRegion;
  readonly foreground?: readonly Mark[];
  readonly background?: readonly Mark[];
  /** One more mark on the part. */
  readonly seed?: Mark;
}

export interface ContourResult {
  readonly points: readonly Vec2[];
  /** Share of the photo that the part covers. */
  readonly areaRatio: number;
  readonly warnings: readonly string[];
}

/** What a pixel is held for; the last two may still change. */
const BACKGROUND = 0;
export const PART = 1;
const PROBABLY_BACKGROUND = 2;
const PROBABLY_PART = 3;

const MAX_MARKS = 1600;

/** The searched region in whole pixels, with at least one pixel of photo around it. */
export function pixelRegion({ pixels, width, height, roi }: ContourRequest): PhotoRegion {
  const isPhoto = isWholeWithin(width, 24, 768) && isWholeWithin(height, 24, 768);
  if (!isPhoto || pixels?.length !== width * height * 4) throw new Refusal("Neplatná fotografie pro rozpoznávání.");
  const isRegion =
    isWithin(roi?.x, 0, 1) &&
    isWithin(roi.y, 0, 1) &&
    isWithin(roi.w, 0.04, 1 - roi.x) &&
    isWithin(roi.h, 0.04, 1 - roi.y);
  if (!isRegion) throw new Refusal("Vyber větší oblast kolem celého dílu.");
  const x = Math.max(1, Math.floor(roi.x * width));
  const y = Math.max(1, Math.floor(roi.y * height));
  const w = Math.min(width - x - 1, Math.floor(roi.w * width));
  const h = Math.min(height - y - 1, Math.floor(roi.h * height));
  if (w < 12 || h < 12) throw new Refusal("Oblast je příliš malá.");
  return { x, y, w, h };
}

const LEAST_CONTRAST = 3;

/** Refuses a region of a single colour, in which there is nothing to find. */
export function refuseFlat({ pixels, width }: ContourRequest, { x, y, w, h }: PhotoRegion): void {
  let count = 0;
  let sum = 0;
  let squares = 0;
  for (let row = y; row < y + h; row += 2) {
    for (let column = x; column < x + w; column += 2) {
      const at = 4 * (row * width + column);
      const grey = (pixels[at]! + pixels[at + 1]! + pixels[at + 2]!) / 3;
      count++;
      sum += grey;
      squares += grey * grey;
    }
  }
  if (Math.sqrt(Math.max(0, squares / count - (sum / count) ** 2)) < LEAST_CONTRAST) {
    throw new Refusal("V oblasti není dost kontrastu. Zkus jednobarevné pozadí nebo ruční obkreslení.");
  }
}

/** How far a colour may be from that around the region and still be taken for background. */
const SAME_COLOR = 18;

/** The first guess for every pixel, from the colour around the region and from what the person has marked. */
export function firstGuess(request: ContourRequest, region: PhotoRegion, isShadeTable: boolean): Uint8Array {
  const { pixels, width, height } = request;
  const { x, y, w, h } = region;
  const table = colorAround(request, region);
  const guess = new Uint8Array(width * height).fill(BACKGROUND);
  const shaded: number[] = [];
  let parts = 0;
  for (let row = y; row < y + h; row++) {
    for (let column = x; column < x + w; column++) {
      const at = row * width + column;
      const color = [pixels[4 * at]!, pixels[4 * at + 1]!, pixels[4 * at + 2]!] as const;
      const isTable = distanceOf(color, table) < SAME_COLOR;
      guess[at] = isTable ? PROBABLY_BACKGROUND : PROBABLY_PART;
      if (isTable) continue;
      parts++;
      if (isShadeTable && isShaded(color, table)) shaded.push(at);
    }
  }
  // A grey part on a white table looks like a shadow as a whole: then the colours can't tell.
  if (shaded.length < MOST_SHADOW * parts) for (const at of shaded) guess[at] = PROBABLY_BACKGROUND;
  stamp(guess, request, request.background ?? [], BACKGROUND);
  const onPart = [request.foreground ?? [], request.seed ? [request.seed] : []];
  for (const marks of onPart) {
    for (const [column, row] of stamp(guess, request, marks, PART)) {
      const isInside = column > x && row > y && column < x + w - 1 && row < y + h - 1;
      if (!isInside) throw new Refusal("Zelené označení musí být uvnitř vybrané oblasti.");
    }
  }
  return guess;
}

export type Rgb = readonly [red: number, green: number, blue: number];

export const distanceOf = (a: Rgb, b: Rgb): number => Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);

const MOST_SHADOW = 0.7;
/** Light that still comes into a shadow. */
const DARKEST_SHADOW = 0.35;
const SAME_HUE = 14;

/** The colour of the table with less light on it. */
export function isShaded(color: Rgb, table: Rgb): boolean {
  const light = (color[0] + color[1] + color[2]) / (table[0] + table[1] + table[2]);
  if (light < DARKEST_SHADOW || light > 1) return false;
  return distanceOf(color, [table[0] * light, table[1] * light, table[2] * light]) < SAME_HUE;
}

/** The middle values of red, green and blue in the ring of pixels just outside the region. */
export function colorAround({ pixels, width }: ContourRequest, { x, y, w, h }: PhotoRegion): Rgb {
  const ring: number[] = [];
  for (let column = x - 1; column <= x + w; column++) ring.push((y - 1) * width + column, (y + h) * width + column);
  for (let row = y; row < y + h; row++) ring.push(row * width + x - 1, row * width + x + w);
  const middle = (channel: number) =>
    ring.map((at) => pixels[4 * at + channel]!).sort((a, b) => a - b)[Math.floor(ring.length / 2)]!;
  return [middle(0), middle(1), middle(2)];
}

/** Fills a disc around each mark and returns the pixels of their centres. */
function stamp(guess: Uint8Array, photo: ContourRequest, marks: readonly Mark[], value: number): [number, number][] {
  const { width, height } = photo;
  if (!Array.isArray(marks) || marks.length > MAX_MARKS) throw new Refusal("Příliš mnoho opravných bodů.");
  const radius = Math.max(2, Math.round(Math.max(width, height) / 128));
  return marks.map((mark: Mark | null) => {
    if (!isWithin(mark?.x, 0, 1) || !isWithin(mark?.y, 0, 1)) throw new Refusal("Neplatný opravný bod.");
    const column = Math.round(mark!.x * (width - 1));
    const row = Math.round(mark!.y * (height - 1));
    for (let dy = -radius; dy <= radius; dy++) {
      const reach = Math.floor(Math.sqrt(radius * radius - dy * dy));
      const line = row + dy;
      if (line < 0 || line >= height) continue;
      guess.fill(value, line * width + Math.max(0, column - reach), line * width + Math.min(width, column + reach + 1));
    }
    return [column, row];
  });
}
