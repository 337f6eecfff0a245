import { buildSpdPaymentString, type Payment } from "../../../core/model/payment-string.ts";
import { type QrMatrix, qrModules, qrSquares } from "../../../core/model/qr-modules.ts";

/** Modules of white around the code; the paper around it adds the rest. */
const QUIET_ZONE = 2;
const INK = "#0f172a";

/** The code that a bank's app pays from, as a picture for a page; empty without a usable account. */
export function paymentQr(payment: Payment): string {
  const text = buildSpdPaymentString(payment);
  return text && makeQrSvg(text);
}

/** Empty for a text that no code can hold. */
export function makeQrSvg(text: string, size = 112): string {
  let matrix: QrMatrix;
  try {
    matrix = qrModules(text);
  } catch {
    return "";
  }
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 ${size} ${size}" `,
    'role="img" aria-label="QR Platba">',
    `<rect width="${size}" height="${size}" rx="6" fill="#ffffff"/>`,
    qrSquares(matrix, { size, margin: QUIET_ZONE, color: INK }),
    "</svg>",
  ].join("");
}
