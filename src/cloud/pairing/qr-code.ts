import { qrModules } from "../../core/model/qr-modules.ts";

/** Modules of white around the code, without which readers miss it. */
const QUIET = 4;
/** Hides the hairlines between neighbouring squares. */
const OVERLAP = 0.06;

const LABEL = "QR kód pro přihlášení";

/** The text as a QR code on white paper, `size` pixels wide. */
export function qrSvg(text: string, size = 240): string {
  const modules = qrModules(text);
  const cell = size / (modules.length + 2 * QUIET);
  const side = (cell + OVERLAP).toFixed(2);
  const at = (index: number) => ((index + QUIET) * cell).toFixed(2);
  const squares = modules.flatMap((row, r) =>
    row.flatMap((dark, c) => (dark ? [`M${at(c)} ${at(r)}h${side}v${side}h-${side}z`] : [])),
  );
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${size} ${size}" role="img" aria-label="${LABEL}">` +
    `<rect width="${size}" height="${size}" rx="14" fill="#fff"/><path fill="#0b1017" d="${squares.join("")}"/></svg>`
  );
}
