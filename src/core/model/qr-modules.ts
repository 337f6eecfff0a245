import { encode } from "uqr";

export const QR_LEVELS = ["L", "M", "Q", "H"] as const;
/** How much of a code may be dirty or missing: 7, 15, 25 or 30 per cent. */
type QrLevel = (typeof QR_LEVELS)[number];

/** Rows from the top, columns from the left; true is a dark module. The code has no margin. */
export type QrMatrix = readonly (readonly boolean[])[];

/** Hides the hairlines between neighbouring modules. */
const OVERLAP = 0.08;

/** The dark modules in a picture that is `size` wide, with `margin` light ones on every side of the code. */
export function qrSquares(matrix: QrMatrix, look: { size: number; margin: number; color: string }): string {
  const { size, margin, color } = look;
  const cell = size / (matrix.length + 2 * margin);
  const at = (index: number) => ((index + margin) * cell).toFixed(2);
  const side = (cell + OVERLAP).toFixed(2);
  const squareAt = (row: number, column: number) =>
    `<rect x="${at(column)}" y="${at(row)}" width="${side}" height="${side}" fill="${color}"/>`;
  return matrix.flatMap((row, r) => row.flatMap((dark, c) => (dark ? squareAt(r, c) : []))).join("");
}

/** The smallest code that holds the text as UTF-8. */
export const qrModules = (text: string, ecc: QrLevel = "M"): QrMatrix =>
  encode([...new TextEncoder().encode(text)], { ecc, border: 0 }).data;
