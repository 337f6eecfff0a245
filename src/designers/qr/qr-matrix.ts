import { QR_LEVELS, type QrMatrix, qrModules } from "../../core/model/qr-modules.ts";
import { Refusal } from "../../core/model/refusal.ts";

/** A longer text gives modules that are too small to print and to scan. */
const MOST_BYTES = 500;

export function qrMatrix(text: string, ecc = "M"): QrMatrix {
  if (!text.trim()) throw new Refusal("Zadej obsah QR kódu.");
  if (new TextEncoder().encode(text).length > MOST_BYTES) {
    throw new Refusal("QR kód podporuje nejvýše 500 bajtů textu.");
  }
  return qrModules(
    text,
    QR_LEVELS.find((level) => level === ecc),
  );
}
