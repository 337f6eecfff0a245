/** What the studio's fields mean for the 3D model and the names of its files. */
import type { ShownPart } from "../shown-part.ts";
import type { QrModelPart, QrModelRequest, QrStyle } from "./qr-model.ts";
import { DEFAULT_COLORS, isColor } from "./qr-svg.ts";

/** The fields by their names; a tick box that is off is missing. */
export type StudioValues = Readonly<Record<string, string | undefined>>;

type ModelParams = Omit<QrModelRequest, "matrix" | "captionBitmap"> & {
  /** Empty when the model gets none. */
  readonly caption: string;
};

/** Values out of range are moved into it, so that a model can be shown while somebody types. */
export function read3dParams(values: StudioValues, style: QrStyle): ModelParams {
  const size = (name: string, min: number, max: number, usual: number) =>
    Math.min(max, Math.max(min, Number(values[name]) || usual));
  const hole = values.holeStyle;
  return {
    style,
    width: size("width", 25, 220, 60),
    relief: size("relief", 0.2, 10, 1),
    cornerRadius: size("cornerRadius", 1, 18, 5),
    angle: size("angle", 55, 82, 70),
    baseT: 2.6,
    showFrame: Boolean(values.showFrame),
    holeStyle: style === "tag" && (hole === "top" || hole === "corners") ? hole : "none",
    caption: values.caption3D ? (values.caption ?? "").trim() : "",
  };
}

const STYLE_NAMES: Readonly<Record<QrStyle, string>> = {
  tag: "QR-stitek",
  "stand-split": "QR-stojanek-2dily",
  "stand-one": "QR-stojanek-L",
};
const KIND_NAMES = new Map([
  ["text", "odkaz"],
  ["wifi", "WiFi"],
  ["payment", "Platba"],
  ["vcard", "Vizitka"],
  ["phone", "Kontakt"],
  ["email", "Email"],
]);

export const exportBaseName = (style: QrStyle, kind: string, caption = ""): string =>
  `${STYLE_NAMES[style]}-${caption.trim() || (KIND_NAMES.get(kind) ?? "kod")}`;

/** The model in the studio's colours. */
export function coloredParts(parts: readonly QrModelPart[], { fg, bg }: StudioValues): ShownPart[] {
  const code = isColor(fg) ? fg : DEFAULT_COLORS.fg;
  const plate = isColor(bg) ? bg : DEFAULT_COLORS.bg;
  return parts.map(({ name, colorRole, positions }) => ({
    name,
    color: (colorRole === "base" ? plate : code).toUpperCase(),
    corners: positions,
    pos: [0, 0, 0],
    finish: { roughness: colorRole === "base" ? 0.45 : 0.35, metalness: 0.05 },
  }));
}
