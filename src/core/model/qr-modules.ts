import { encode } from "uqr";

export const QR_LEVELS = ["L", "M", "Q", "H"] as const;
/** How much of a code may be dirty or missing: 7, 15, 25 or 30 per cent. */
type QrLevel = (typeof QR_LEVELS)[number];

/** Rows from the top, columns from the left; true is a dark module. The code has no margin. */
export type QrMatrix = readonly (readonly boolean[])[];

/** The smallest code that holds the text as UTF-8. */
export const qrModules = (text: string, ecc: QrLevel = "M"): QrMatrix =>
  encode([...new TextEncoder().encode(text)], { ecc, border: 0 }).data;
