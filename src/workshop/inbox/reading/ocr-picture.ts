/** Prepares a picture for text recognition, which works best with dark, clear letters of a certain size. */

const LARGE = 2000;
const SMALL = 1200;
const ENOUGH = 1500;

/** Width and height at which a photo is read. */
export function ocrSize(width: number, height: number): [width: number, height: number] {
  const longer = Math.max(width, height);
  const small = longer < SMALL ? Math.min(2, ENOUGH / longer) : 1;
  const scale = longer > LARGE ? LARGE / longer : small;
  return [Math.max(1, Math.round(width * scale)), Math.max(1, Math.round(height * scale))];
}

/** Where the text of a picture stands, and how much larger it can be read. */
export interface Part {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
  readonly zoom: number;
}

/** A letter's, on a cleaned picture. */
const INK = 150;
/** Fewer pixels in a row or column are dust. */
const LEAST_INK = 2;
const MARGIN = 30;
const LARGEST_ZOOM = 2;

export function textPart({ width, height, data }: Pick<ImageData, "width" | "height" | "data">): Part {
  const columns = new Uint32Array(width);
  const rows = new Uint32Array(height);
  for (let i = 0; i < width * height; i++) {
    if ((data[i * 4] ?? 0) >= INK) continue;
    columns[i % width] = (columns[i % width] ?? 0) + 1;
    const row = Math.floor(i / width);
    rows[row] = (rows[row] ?? 0) + 1;
  }
  const [left, right] = inked(columns);
  const [top, bottom] = inked(rows);
  const size = { width: right - left, height: bottom - top };
  return { left, top, ...size, zoom: Math.min(LARGEST_ZOOM, LARGE / Math.max(size.width, size.height)) };
}

function inked(counts: Uint32Array): [start: number, end: number] {
  const start = counts.findIndex((count) => count >= LEAST_INK);
  if (start < 0) return [0, counts.length];
  const end = counts.findLastIndex((count) => count >= LEAST_INK);
  return [Math.max(0, start - MARGIN), Math.min(counts.length, end + MARGIN)];
}

/** Mean luminance under which a picture counts as dark, and the least contrast that is worth stretching. */
const DARK = 115;
const FAINTEST = 24;

/** Turns RGBA pixels into clear grey ones in place: dark letters on a light ground, without a veil of light or shadow. */
export function enhanceForOcr(pixels: Uint8ClampedArray): void {
  const counts = new Uint32Array(256);
  let sum = 0;
  for (let i = 0; i < pixels.length; i += 4) {
    const level = luminance(pixels, i);
    counts[level] = (counts[level] ?? 0) + 1;
    sum += level;
  }
  const total = pixels.length / 4;
  const tones = clearedTones(counts, total, sum / Math.max(1, total) < DARK);
  for (let i = 0; i < pixels.length; i += 4) {
    pixels.fill(tones[luminance(pixels, i)] ?? 0, i, i + 3);
    pixels[i + 3] = 255;
  }
}

export const greyLevels = (pixels: Uint8ClampedArray): Uint8Array =>
  Uint8Array.from({ length: pixels.length / 4 }, (_, i) => luminance(pixels, i * 4));

const luminance = (pixels: Uint8ClampedArray, i: number): number =>
  Math.round(0.299 * (pixels[i] ?? 0) + 0.587 * (pixels[i + 1] ?? 0) + 0.114 * (pixels[i + 2] ?? 0));

/** The new tone of each luminance. */
function clearedTones(counts: Uint32Array, total: number, isDark: boolean): Uint8ClampedArray {
  let low = levelAt(counts, total * 0.02);
  let high = levelAt(counts, total * 0.96);
  if (high - low < FAINTEST) {
    // There is so little text that both lie in the ground of the page.
    if (isDark) high = levelAt(counts, total * 0.999);
    else low = levelAt(counts, total * 0.001);
  }
  const span = Math.max(FAINTEST, high - low);
  // Also on an empty page the ground has to stay the ground.
  const black = isDark ? low : high - span;
  return Uint8ClampedArray.from(counts, (_, level) => {
    const stretched = Math.min(Math.max(Math.round(((level - black) * 255) / span), 0), 255);
    const tone = isDark ? 255 - stretched : stretched;
    if (tone > 185) return tone + 22;
    return tone < 95 ? tone - 18 : tone;
  });
}

/** The first luminance up to which there are so many pixels. */
function levelAt(counts: Uint32Array, wanted: number): number {
  let seen = 0;
  return counts.findIndex((count) => {
    seen += count;
    return seen >= wanted;
  });
}
