/** Puts the pieces of text that were recognised in a picture together to the lines that a person sees. */
import { groupPdfTextItemsIntoLines } from "./pdf-lines.ts";
import type { Box } from "./unread-parts.ts";

/** In pixels. */
export interface Piece {
  readonly text: string;
  readonly box: Box;
  /** Where its letters stand. */
  readonly base: number;
}

/** On the page of a PDF. */
const USUAL_HEIGHT = 10;

/** Of the letters; most pieces of a page are of one size. */
export function letterHeight(pieces: readonly Piece[]): number {
  const heights = pieces.map(({ box }) => box.y1 - box.y0).sort((a, b) => a - b);
  return heights[heights.length >> 1] || USUAL_HEIGHT;
}

export function textOfPieces(pieces: readonly Piece[]): string {
  const height = letterHeight(pieces);
  const scale = USUAL_HEIGHT / height;
  return groupPdfTextItemsIntoLines(
    levelled(pieces, height).map(({ text, box, base }) => ({
      str: text,
      transform: [1, 0, 0, USUAL_HEIGHT, box.x0 * scale, -base * scale],
      width: (box.x1 - box.x0) * scale,
    })),
  );
}

/** Of the height of the letters: from one piece to the next a line may rise or fall so much. */
const STEP = 0.4;

/** A page that the camera saw from the side has lines that don't run side by side. Each is followed from piece to piece. */
function levelled(pieces: readonly Piece[], height: number): Piece[] {
  const lines: { readonly base: number; last: number }[] = [];
  return pieces
    .toSorted((a, b) => a.box.x0 - b.box.x0)
    .map((piece) => {
      const distance = ({ last }: { last: number }) => Math.abs(last - piece.base);
      const [nearest] = lines.toSorted((a, b) => distance(a) - distance(b));
      const line = nearest && distance(nearest) <= STEP * height ? nearest : { base: piece.base, last: piece.base };
      if (line !== nearest) lines.push(line);
      line.last = piece.base;
      return { ...piece, base: line.base };
    });
}
