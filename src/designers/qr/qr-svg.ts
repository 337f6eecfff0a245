import { escapeXml } from "../../core/model/escape-xml.ts";
import { type QrMatrix, qrSquares } from "../../core/model/qr-modules.ts";

export interface QrLook {
  /** Of the code and its caption, as `#rrggbb`. */
  readonly fg?: string;
  readonly bg?: string;
  readonly caption?: string;
}

export const DEFAULT_COLORS = { fg: "#0f172a", bg: "#ffffff" } as const;
/** Modules of background around the code, without which readers miss it. */
export const QUIET_ZONE = 4;
const LABEL = "QR kód";
/** About how wide a bold letter is, as a share of its size: nobody can measure in a file. */
const LETTER = 0.6;

export const isColor = (text = ""): text is string => /^#[\da-f]{6}$/i.test(text);

/** From black to white, so much of the way must lie between the code and what is around it. */
const LEAST_CONTRAST = 0.35;

/** Many phones look only for dark codes on a light background. */
export const isReadable = ({ fg, bg }: QrLook): boolean =>
  brightness(isColor(bg) ? bg : DEFAULT_COLORS.bg) - brightness(isColor(fg) ? fg : DEFAULT_COLORS.fg) >= LEAST_CONTRAST;

function brightness(color: string): number {
  const [red, green, blue] = [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16) / 255);
  return 0.299 * red! + 0.587 * green! + 0.114 * blue!;
}

/** The code as a picture for printing at any size; `size` is its width. */
export function buildQrSvgString(matrix: QrMatrix, look: QrLook & { readonly size?: number } = {}): string {
  const { size = 512 } = look;
  const fg = isColor(look.fg) ? look.fg : DEFAULT_COLORS.fg;
  const bg = isColor(look.bg) ? look.bg : DEFAULT_COLORS.bg;
  const caption = look.caption?.trim();
  const band = caption ? Math.round(0.13 * size) : 0;
  const height = size + band;
  const cell = size / (matrix.length + 2 * QUIET_ZONE);
  const fontSize = Math.round(0.055 * size);
  const room = size - 4 * cell;
  const isTooLong = (caption?.length ?? 0) * LETTER * fontSize > room;
  const text =
    caption &&
    `<text x="${(size / 2).toFixed(1)}" y="${(size + 0.52 * band).toFixed(1)}" text-anchor="middle" ` +
      `font-family="system-ui,-apple-system,sans-serif" font-size="${fontSize}" font-weight="700" fill="${fg}"` +
      `${isTooLong ? ` textLength="${room.toFixed(1)}" lengthAdjust="spacingAndGlyphs"` : ""}>${escapeXml(caption)}</text>`;
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${height}" viewBox="0 0 ${size} ${height}" `,
    `role="img" aria-label="${LABEL}">`,
    `<rect width="${size}" height="${height}" fill="${bg}" rx="18"/>`,
    qrSquares(matrix, { size, margin: QUIET_ZONE, color: fg }),
    text,
    "</svg>",
  ].join("");
}
