/** Time and filament of a print, as slicers write them into the comments of their G-code. */
import { FILAMENT_AREA, MATERIALS, PLA } from "../../core/model/materials.ts";
import { rounded } from "../../core/model/numbers.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { SlicerFileInfo, UsedFilament } from "../printing-interface.ts";

/** In the order of trust. */
const TIME_KEYS = [
  "estimated printing time (normal mode)",
  "total estimated time",
  "model printing time",
  "estimated printing time",
  "build time",
  "print time",
];

export function parseGcodeInfo(text: string): SlicerFileInfo {
  const comments = commentsOf(text);
  const seconds = printSeconds(comments);
  const filaments = usedFilaments(comments);
  if (seconds === undefined && !filaments.length) {
    throw new Refusal("V souboru nejsou údaje ze sliceru (čas a spotřeba). Exportuj G-code přímo ze sliceru.");
  }
  return { seconds, filaments, source: "gcode" };
}

type Comments = ReadonlyMap<string, string>;

/** Lines such as "; key = value" or ";KEY:value". The first one of a key counts. */
function commentsOf(text: string): Comments {
  const comments = new Map<string, string>();
  // Some slicers write two times into one line.
  for (const [line] of text.replaceAll("; total estimated time", "\n$&").matchAll(/^;.*/gm)) {
    const end = line.search(/[=:]/);
    const key = line.slice(1, end).trim().toLowerCase();
    if (end > 0 && key && !comments.has(key)) comments.set(key, line.slice(end + 1).trim());
  }
  return comments;
}

function printSeconds(comments: Comments): number | undefined {
  for (const key of TIME_KEYS) {
    const seconds = parseDuration(comments.get(key) ?? "");
    if (seconds !== undefined) return seconds;
  }
  const [plain] = /^\d+/.exec(comments.get("time") ?? "") ?? [];
  return plain ? Number(plain) : undefined;
}

function usedFilaments(comments: Comments): UsedFilament[] {
  const list = (...keys: string[]) =>
    (keys.map((key) => comments.get(key)).find((value) => value !== undefined) ?? "")
      .split(/[,;]/)
      .map((piece) => piece.trim())
      .filter(Boolean);
  const numbers = (pieces: readonly string[]) => pieces.map(Number).filter(Number.isFinite);

  const types = list("filament_type").map((type) => type.toUpperCase());
  const colors = list("filament_colour", "filament_color", "extruder_colour");
  const typeOf = (index: number) => types[index] ?? types[0] ?? "";
  let meters = numbers(list("filament used [mm]", "total filament length [mm]")).map((mm) => mm / 1000);
  if (!meters.length) meters = list("filament used").map(metersOf).filter(Number.isFinite);
  const weights = list("filament used [g]", "total filament weight [g]", "filament weight");
  let grams = numbers(weights.map((piece) => piece.replaceAll("g", "")));
  if (!grams.length) {
    const density = (index: number) => (MATERIALS.get(typeOf(index)) ?? PLA).density;
    grams = meters.map((length, i) => rounded(length * FILAMENT_AREA * density(i), 1));
  }
  return grams
    .map((weight, i) => ({ grams: rounded(weight, 2), meters: meters[i], type: typeOf(i), color: colors[i] ?? "" }))
    .filter((filament) => filament.grams > 0);
}

/** How many metres of filament one of each is. */
const METERS: ReadonlyMap<string, number> = new Map([
  ["", 1],
  ["m", 1],
  ["cm", 0.01],
  ["mm", 0.001],
  ["cm3", 1 / FILAMENT_AREA],
  ["mm3", 0.001 / FILAMENT_AREA],
]);

/** "1.54m", "1539.0mm (3.7cm3)", "3700mm³". */
function metersOf(text: string): number {
  const [, amount, unit = ""] = /^([\d.]+)\s*([a-z]+[3³]?)?/i.exec(text) ?? [];
  return rounded(Number(amount) * (METERS.get(unit.toLowerCase().replace("³", "3")) ?? Number.NaN), 3);
}

const UNITS: readonly [names: string, seconds: number][] = [
  ["days?|d", 86_400],
  ["hours?|hod|h", 3600],
  ["minutes?|min|m", 60],
  ["seconds?|sec|s", 1],
];
const LONGEST_DURATION = 100;

/** Seconds of a text such as "1d 2h 3m 4s"; undefined when it names no unit. */
export function parseDuration(text: string): number | undefined {
  const parts = UNITS.flatMap(([names, seconds]) => {
    const part = new RegExp(`(\\d+(?:\\.\\d+)?)\\s*(?:${names})(?!\\p{L})`, "iu");
    const found = part.exec(text.slice(0, LONGEST_DURATION));
    return found ? [Number(found[1]) * seconds] : [];
  });
  return parts.length ? Math.round(parts.reduce((sum, part) => sum + part, 0)) : undefined;
}
