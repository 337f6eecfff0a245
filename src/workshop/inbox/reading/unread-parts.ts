/** Finds what text recognition has passed over: a digit that stands alone in its column looks like dust to it. */

export interface Box {
  readonly x0: number;
  readonly y0: number;
  readonly x1: number;
  readonly y1: number;
}

const DARK = 150;
/** Of the height of the text. */
const LOWEST = 0.5;
const HIGHEST = 1.6;
const WIDEST = 3;
const GAP = 0.5;
/** With more of them the ground has a pattern. */
const MOST = 80;

/** `read`: where the text is that is known already. `height`: of its letters. */
export function unreadParts(
  { width, height: rows, data }: Pick<ImageData, "width" | "height" | "data">,
  read: readonly Box[],
  height: number,
): Box[] {
  const isOpen = Uint8Array.from({ length: width * rows }, (_, i) => Number((data[i * 4] ?? 255) < DARK));
  for (const { x0, y0, x1, y1 } of read) {
    for (let y = Math.max(0, y0 - 2); y < Math.min(rows, y1 + 2); y++)
      isOpen.fill(0, y * width + Math.max(0, x0 - 2), y * width + Math.min(width, x1 + 2));
  }
  const signs: Box[] = [];
  for (let i = isOpen.indexOf(1); i >= 0; i = isOpen.indexOf(1, i + 1)) {
    const sign = taken(isOpen, width, i);
    const tall = sign.y1 - sign.y0;
    if (tall >= LOWEST * height && tall <= HIGHEST * height && sign.x1 - sign.x0 <= WIDEST * height) signs.push(sign);
  }
  const parts = joined(signs, GAP * height);
  return parts.length > MOST ? [] : parts;
}

/** The box of everything that hangs together with this pixel, which is open no more then. */
function taken(isOpen: Uint8Array, width: number, first: number): Box {
  const open = [first];
  isOpen[first] = 0;
  let [x0, y0, x1, y1] = [width, Number.POSITIVE_INFINITY, 0, 0];
  for (let i = open.pop(); i !== undefined; i = open.pop()) {
    const x = i % width;
    const y = Math.floor(i / width);
    [x0, y0, x1, y1] = [Math.min(x0, x), Math.min(y0, y), Math.max(x1, x + 1), Math.max(y1, y + 1)];
    for (const step of [-width - 1, -width, -width + 1, -1, 1, width - 1, width, width + 1]) {
      if (!isOpen[i + step]) continue;
      isOpen[i + step] = 0;
      open.push(i + step);
    }
  }
  return { x0, y0, x1, y1 };
}

/** Signs that stand side by side are one number. */
function joined(signs: readonly Box[], gap: number): Box[] {
  const parts: Box[] = [];
  for (const sign of signs.toSorted((a, b) => a.x0 - b.x0)) {
    const before = parts.findIndex((part) => sign.x0 - part.x1 <= gap && sign.y0 < part.y1 && sign.y1 > part.y0);
    const part = parts[before];
    if (!part) parts.push(sign);
    else {
      parts[before] = {
        x0: part.x0,
        y0: Math.min(part.y0, sign.y0),
        x1: Math.max(part.x1, sign.x1),
        y1: Math.max(part.y1, sign.y1),
      };
    }
  }
  return parts;
}
