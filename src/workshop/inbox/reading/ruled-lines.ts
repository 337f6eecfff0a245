/**
 * Takes out of a picture what is no text: the lines of a table, since text recognition takes a cell with a frame for a drawing,
 * and the desk under the page.
 */

const DARK = 150;
const GROUND = 255;
/** Of the picture's longer side. Letters of a fat heading touch one another, so that they too make something long. */
const SHORTEST = { across: 0.06, down: 0.035 };
/** A line is so many times as long as it is thick, and no stroke of a letter is. */
const SLIMMEST = 25;
/** Pixels: nothing thicker is a line. */
const THICKEST = 40;
/** Pixels that a line may go astray on its way. */
const DRIFT = 1;
const SAMPLES = 15;

/** Changes grey RGBA pixels in place; their ground is light. */
export function wipeRuledLines({ data: pixels, width, height }: Pick<ImageData, "width" | "height" | "data">): void {
  const longer = Math.max(width, height);
  const isDark = Uint8Array.from({ length: width * height }, (_, i) => Number((pixels[i * 4] ?? GROUND) < DARK));
  const wiped = surroundings(isDark, width, height);
  const across = { lines: height, length: width, aside: width, along: 1, shortest: longer * SHORTEST.across };
  const down = { lines: width, length: height, aside: 1, along: width, shortest: longer * SHORTEST.down };
  for (const direction of [across, down]) markLines(isDark, wiped, direction);
  for (let i = 0; i < wiped.length; i++) if (wiped[i]) pixels.fill(GROUND, i * 4, i * 4 + 3);
}

/** The dark that comes in from the edges of the picture. */
function surroundings(isDark: Uint8Array, width: number, height: number): Uint8Array {
  const found = new Uint8Array(isDark.length);
  const open: number[] = [];
  const visit = (i: number) => {
    if (!isDark[i] || found[i]) return;
    found[i] = 1;
    open.push(i);
  };
  for (let x = 0; x < width; x++) for (const y of [0, height - 1]) visit(y * width + x);
  for (let y = 0; y < height; y++) for (const x of [0, width - 1]) visit(y * width + x);
  for (let i = open.pop(); i !== undefined; i = open.pop()) {
    const x = i % width;
    if (x > 0) visit(i - 1);
    if (x < width - 1) visit(i + 1);
    visit(i - width);
    visit(i + width);
  }
  return found;
}

interface Direction {
  readonly lines: number;
  readonly length: number;
  /** Steps in the list of pixels: to the next line, and to the next pixel in the line. */
  readonly aside: number;
  readonly along: number;
  readonly shortest: number;
}

function markLines(isDark: Uint8Array, wiped: Uint8Array, direction: Direction): void {
  const { lines, length, aside, along, shortest } = direction;
  for (let line = DRIFT; line < lines - DRIFT; line++) {
    let start = 0;
    for (let place = 0; place <= length; place++) {
      const i = line * aside + place * along;
      if (place < length && (isDark[i] || isDark[i - aside] || isDark[i + aside])) continue;
      const run = place - start;
      const first = line * aside + start * along;
      if (run >= shortest && run >= SLIMMEST * thickness(isDark, first, run, direction)) {
        for (let step = 0; step < run; step++) {
          for (let beside = -DRIFT - 1; beside <= DRIFT + 1; beside++) wiped[first + step * along + beside * aside] = 1;
        }
      }
      start = place + 1;
    }
  }
}

/** In most places: letters that touch the line make it no thicker. */
function thickness(isDark: Uint8Array, first: number, run: number, { aside, along }: Direction): number {
  const widths = Array.from({ length: SAMPLES }, (_, sample) => {
    const middle = first + Math.floor(((sample + 0.5) * run) / SAMPLES) * along;
    // Where the line goes astray it lies beside its place.
    const inside = [middle, middle - aside, middle + aside].find((i) => isDark[i]) ?? middle;
    let width = 1;
    for (const step of [aside, -aside]) for (let i = inside + step; isDark[i] && width < THICKEST; i += step) width++;
    return width;
  });
  return widths.sort((a, b) => a - b)[SAMPLES >> 1] ?? 0;
}
