/** How filament brands and colours are called, and who else calls them how. */

import { fold } from "./text-search.ts";
import type { SpoolRecord } from "./workshop-records.ts";

export const brands: readonly string[] = [
  "3DJAKE",
  "3DLabPrint",
  "3DPower",
  "3DXTECH",
  "ABAFLEX",
  "Alzament",
  "Anycubic",
  "Aurapol",
  "Bambu Lab",
  "C-TECH",
  "colorFabb",
  "Creality",
  "Devil Design",
  "Elegoo",
  "eSUN",
  "FENIX Trading",
  "Fiberlogy",
  "Filament PM",
  "Filkemp",
  "Fillamentum",
  "Flashforge",
  "Gearlab",
  "Gembird",
  "igus",
  "Innovatefil",
  "Landu",
  "Materialpro3D",
  "Polymaker",
  "Print With Smile",
  "Prof. Lab",
  "Prusament",
  "Recreus",
  "Smart Print",
  "Smartfil",
  "Spectrum",
  "SUNLU",
  "Verbatim",
];

/** Each catalogue colour with what a spool of it looks like: a colour, or a pattern for those that have none. */
const COLOUR_SWATCHES = {
  Army: "#556b46",
  Béžová: "#d8c7a3",
  Bílá: "#f1f5f9",
  Bronzová: "#9c6b3d",
  Černá: "#22262e",
  Červená: "#e04b53",
  Duhová: "linear-gradient(135deg,#f43f5e,#f59e0b,#10b981,#3b82f6)",
  Fialová: "#8b5cf6",
  Hnědá: "#7c4d2e",
  Limetková: "#84cc16",
  Měděná: "#c86d42",
  Mentolová: "#5eead4",
  Meruňková: "#fb923c",
  Modrá: "#3b82f6",
  Oranžová: "#f97316",
  Průhledná: "repeating-linear-gradient(45deg,#cbd5e1 0 3px,#64748b 3px 6px)",
  Přírodní: "#e7dec8",
  Růžová: "#ec4899",
  Stříbrná: "#b8c2cf",
  Šedá: "#7c8798",
  Tělová: "#e2b798",
  Vícebarevná: "linear-gradient(135deg,#2dd4bf,#f59e0b,#ec4899)",
  Zelená: "#22c55e",
  Zlatá: "#eab308",
  Žlutá: "#facc15",
};

export const colors: readonly string[] = Object.keys(COLOUR_SWATCHES);

/** Whether the name of a colour, a material or a spool holds a Czech word that comes from here, and not from somebody. */
export const hasCatalogueWord = (name: string): boolean =>
  name.split(" · ").some((part) => colors.includes(part) || part === "Jiný");

/** By folded name. */
export const colorHex: ReadonlyMap<string, string> = new Map(
  Object.entries(COLOUR_SWATCHES).map(([name, swatch]) => [fold(name), swatch]),
);

export const DEFAULT_SWATCH = "#2dd4bf";
export const isHexColor = (value: unknown): value is string => /^#[\da-f]{6}$/i.test(String(value));

const ALIASES: ReadonlyMap<string, readonly string[]> = new Map([
  ["Filament PM", ["Plasty Mladeč", "Filament-PM"]],
  ["Prusament", ["Prusa", "Prusa Research"]],
  ["Prof. Lab", ["Professional Lab"]],
  ["Průhledná", ["transparentní", "clear"]],
  ["Přírodní", ["natural"]],
  ["Šedá", ["gray"]],
  ["Vícebarevná", ["multicolor"]],
  ["Tělová", ["kůže"]],
]);

/** A brand or colour with every further name that it goes by. */
export const names = (value: string): readonly string[] => [value, ...(ALIASES.get(value) ?? [])];

/** The catalogue's form of what the user typed, or the text itself when the catalogue doesn't know it. */
export function catalogValue(value: string, options: readonly string[]): string {
  const wanted = fold(value);
  return options.find((option) => names(option).some((name) => fold(name) === wanted)) ?? value.trim();
}

/** Whether a spool is of this brand or colour. Old records say so only in their label. */
export function hasFacet(spool: SpoolRecord, key: "brand" | "color", value: string): boolean {
  if (!value) return true;
  const own = spool[key];
  if (own) return fold(own) === fold(value);
  const label = ` ${fold(spool.label)} `;
  return names(value).some((name) => label.includes(` ${fold(name)} `));
}

/** How a spool looks, as a CSS background. */
export function spoolSwatch({ hex, color, label }: Pick<SpoolRecord, "hex" | "color" | "label">): string {
  if (isHexColor(hex)) return hex;
  const folded = fold(label);
  const named = [...colorHex].find(([name]) => folded.includes(name));
  return colorHex.get(fold(color)) ?? named?.[1] ?? DEFAULT_SWATCH;
}
