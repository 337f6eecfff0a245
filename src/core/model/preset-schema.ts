import { isRecord, isVector, isWholeWithin, isWithin } from "./checks.ts";
import { Refusal } from "./refusal.ts";
import type { Body, PresetParams, Vec3 } from "./types.ts";

/** An entry of the catalogue: its name is also the default name of the part, its size the default in millimetres. */
interface PresetShape {
  readonly id: string;
  readonly name: string;
  readonly icon: string;
  readonly size: Vec3;
}

/**
 * A new flat shape needs its outline in `OUTLINES`; any other is built in `geometry/preset-geometry.ts` for the screen, in
 * `cad/kernel/recipe-build.ts` as an exact solid and, for previews of configurators, in `cad/mesh-csg.ts`.
 */
export const PRESETS: readonly PresetShape[] = [
  { id: "heart", name: "Srdce", icon: "♡", size: [40, 8, 40] },
  { id: "star", name: "Hvězda", icon: "☆", size: [40, 8, 40] },
  { id: "polygon", name: "Šestiúhelník", icon: "⬡", size: [40, 10, 40] },
  { id: "prow", name: "Špičatá příď", icon: "◁", size: [32, 16, 50] },
  { id: "wedge", name: "Klín", icon: "◿", size: [40, 25, 30] },
  { id: "tube", name: "Trubka", icon: "◎", size: [30, 40, 30] },
  { id: "torus", name: "Prstenec", icon: "◯", size: [40, 8, 40] },
  { id: "rounded", name: "Zaoblený box", icon: "▢", size: [50, 20, 35] },
  { id: "hull", name: "Trup z průřezů", icon: "⬢", size: [30, 14, 90] },
  { id: "blade", name: "Čepel po křivce", icon: "⟋", size: [40, 4, 60] },
  { id: "spike", name: "Hrot", icon: "▴", size: [8, 8, 40] },
];

const COMMON_DEFAULTS = { points: 5, inner: 0.45, sides: 6, wall: 3, radius: 3, tube: 8 };
const HULL_DEFAULTS = { chamfer: 0.18, nose: 0.35, tip: 0, tail: 0.7, ridge: 1.2, bend: 0.5, curl: 2 };

/** Every parameter of the catalogue with the value that suits the shape; a shape ignores those it doesn't use. */
export function presetDefaults(id: string) {
  const defaults = { ...COMMON_DEFAULTS, ...HULL_DEFAULTS };
  if (id === "blade") return { ...defaults, chamfer: 0.25 };
  if (id === "spike") return { ...defaults, chamfer: 0, bend: 0 };
  return defaults;
}

interface Rule {
  readonly shapes: readonly string[];
  readonly message: string;
  fits(params: Readonly<Record<string, unknown>>, size: Vec3): boolean;
}

/** Read from the top: the first rule that a shape breaks gives the message. */
const RULES: readonly Rule[] = [
  {
    shapes: ["star"],
    message: "Hvězda má 3 až 12 cípů a poměr vnitřního poloměru 0,2 až 0,8.",
    fits: ({ points, inner }) => isWholeWithin(points, 3, 12) && isWithin(inner, 0.2, 0.8),
  },
  {
    shapes: ["polygon"],
    message: "Mnohoúhelník má 3 až 12 stran.",
    fits: ({ sides }) => isWholeWithin(sides, 3, 12),
  },
  {
    shapes: ["hull", "spike"],
    message: "Průřez má 3 až 12 stran.",
    fits: ({ sides }) => isWholeWithin(sides, 3, 12),
  },
  {
    shapes: ["hull", "blade", "spike"],
    message: "Zkosení hran je 0 až 0,45.",
    fits: ({ chamfer }) => isWithin(chamfer, 0, 0.45),
  },
  {
    shapes: ["hull"],
    message: "Příď 0,05–0,9, špička 0–1, záď 0,1–1 a hřbet 0,3–2.",
    fits: ({ nose, tip, tail, ridge }) =>
      isWithin(nose, 0.05, 0.9) && isWithin(tip, 0, 1) && isWithin(tail, 0.1, 1) && isWithin(ridge, 0.3, 2),
  },
  {
    shapes: ["blade", "spike"],
    message: "Špička 0–0,8, ohyb −1 až 1 a zakřivení ke špičce 1–4.",
    fits: ({ tip, bend, curl }) => isWithin(tip, 0, 0.8) && isWithin(bend, -1, 1) && isWithin(curl, 1, 4),
  },
  {
    shapes: ["tube"],
    message: "Stěna musí být alespoň 0,1 mm a menší než polovina průměru.",
    fits: ({ wall }, [width, , depth]) => isThickness(wall, Math.min(width, depth)),
  },
  {
    shapes: ["rounded"],
    message: "Poloměr musí být alespoň 0,1 mm a menší než polovina nejmenšího rozměru.",
    fits: ({ radius }, size) => isThickness(radius, Math.min(...size)),
  },
  {
    shapes: ["torus"],
    message: "Prstenec má kruhový průměr a průřez menší než polovina vnějšího průměru.",
    fits: ({ tube }, [width, height, depth]) =>
      isWithin(tube, 1, 1000) &&
      tube < width / 2 &&
      Math.abs(width - depth) <= 0.000001 &&
      Math.abs(height - tube) <= 0.000001,
  },
];

/** Two of them must leave a gap of at least two thousandths in the given width. */
function isThickness(value: unknown, width: number): boolean {
  return isWithin(value, 0.1, 1000) && value < width / 2 - 0.001;
}

/** What is wrong with a preset shape, or an empty text. */
export function presetError(id: unknown, size: unknown, params: unknown = {}): string {
  if (!isRecord(params)) return "Neplatné parametry tvaru.";
  if (!PRESETS.some((preset) => preset.id === id) || !isVector(size, 3, 1, 1000)) {
    return "Zadej rozměry od 1 do 1 000 mm.";
  }
  const broken = RULES.find(
    (rule) => rule.shapes.includes(id as string) && !rule.fits(params, size as unknown as Vec3),
  );
  return broken?.message ?? "";
}

/** A new part of a preset shape, standing on the print bed. */
export function presetBody(id: string, size: Vec3, params: PresetParams, name = ""): Body {
  const error = presetError(id, size, params);
  if (error) throw new Refusal(error);
  return {
    id: crypto.randomUUID(),
    type: "preset",
    name: name || (PRESETS.find((preset) => preset.id === id)?.name ?? ""),
    size: [...size],
    pos: [0, size[1] / 2, 0],
    rot: [0, 0, 0],
    color: "#63b5a0",
    preset: { shape: id, params: { ...params } },
  };
}

/** Start, straight line, or cubic curve (two control points and the end). The outline closes back to its start. */
export type ProfileCommand =
  | readonly ["M" | "L", x: number, y: number]
  | readonly ["C", x1: number, y1: number, x2: number, y2: number, x: number, y: number];

/** Two lobes towards −Z, the tip towards +Z. */
const HEART: readonly ProfileCommand[] = [
  ["M", 0, 0.5],
  ["C", -0.15, 0.3, -0.5, 0.1, -0.5, -0.15],
  ["C", -0.5, -0.35, -0.4, -0.5, -0.25, -0.5],
  ["C", -0.12, -0.5, 0, -0.4, 0, -0.25],
  ["C", 0, -0.4, 0.12, -0.5, 0.25, -0.5],
  ["C", 0.4, -0.5, 0.5, -0.35, 0.5, -0.15],
  ["C", 0.5, 0.1, 0.15, 0.3, 0, 0.5],
];

const OUTLINES = new Map<string, (params: PresetParams) => readonly ProfileCommand[]>([
  ["heart", () => HEART],
  ["star", ({ points, inner }) => outlineAround(2 * (points || 5), inner || 0.45)],
  ["polygon", ({ sides }) => outlineAround(sides || 6)],
]);

/**
 * The outline of a flat shape; its coordinates run along the part's X and Z, each from exactly −0.5 to 0.5, so that a
 * part is as wide and as deep as its size says even where the regular shape isn't.
 */
export function profileCommands(id: string, params: PresetParams = {}): readonly ProfileCommand[] {
  const outline = OUTLINES.get(id);
  if (!outline) throw new Refusal(`NO_OUTLINE:${id}`);
  return outline(params);
}

/** So many corners in a circle, every other one at this share of its radius. */
function outlineAround(count: number, inner = 1): readonly ProfileCommand[] {
  const corners = Array.from({ length: count }, (_, index) => {
    const angle = (index / count - 0.25) * 2 * Math.PI;
    const radius = index % 2 ? inner : 1;
    return { x: Math.cos(angle) * radius, y: Math.sin(angle) * radius };
  });
  const xs = fitted(corners.map(({ x }) => x));
  const ys = fitted(corners.map(({ y }) => y));
  return corners.map((_, index) => [index ? "L" : "M", xs[index] ?? 0, ys[index] ?? 0]);
}

function fitted(values: readonly number[]): number[] {
  const min = Math.min(...values);
  const max = Math.max(...values);
  return values.map((value) => (value - (min + max) / 2) / (max - min));
}
