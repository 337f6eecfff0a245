/** Rebuilds the lines of a page from its pieces of text. Invoices are tables: one row of theirs must be one line. */

/** A piece of text as the reader of PDF files gives it, in the units of the page; y grows upwards. */
export interface PdfTextItem {
  readonly str: string;
  /** Six numbers; the last two are where the text begins, the fourth is the height of its letters. */
  readonly transform?: readonly number[];
  readonly width?: number;
  readonly height?: number;
}

interface Piece {
  readonly text: string;
  readonly x: number;
  readonly y: number;
  readonly height: number;
  readonly width: number;
}

/** A wider gap than this between two pieces is a blank. */
const GAP = 2.2;

export function groupPdfTextItemsIntoLines(items: readonly PdfTextItem[]): string {
  const pieces = items
    .map(pieceOf)
    .filter(({ text }) => text.trim())
    .sort((a, b) => b.y - a.y || a.x - b.x);
  const rows: [Piece, ...Piece[]][] = [];
  for (const piece of pieces) {
    const row = rows.find(([first]) => isLevel(first, piece));
    if (row) row.push(piece);
    else rows.push([piece]);
  }
  return rows.map(lineOf).join("\n");
}

function pieceOf({ str, transform = [1, 0, 0, 10, 0, 0], width = 0, height = 0 }: PdfTextItem): Piece {
  const [, , , scale, x, y] = transform;
  return {
    text: str.replace(/\s+/g, " "),
    x: x || 0,
    y: y || 0,
    height: Math.max(6, Math.abs(scale || height || 10)),
    width: Math.max(0, width || 0),
  };
}

/** Whether both stand on one line. Small print beside large print may stand a little higher. */
const isLevel = (first: Piece, piece: Piece): boolean =>
  Math.abs(first.y - piece.y) <= Math.max(3.5, 0.48 * Math.min(first.height, piece.height));

function lineOf(row: readonly Piece[]): string {
  let line = "";
  let end = 0;
  for (const { text, x, width } of row.toSorted((a, b) => a.x - b.x)) {
    line += line && x - end > GAP ? ` ${text}` : text;
    end = x + width;
  }
  return line.replace(/\s+/g, " ").trim();
}
