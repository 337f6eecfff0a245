import { isAbsentOr, isRecord, isWholeWithin, isWithin } from "./checks.ts";
import type { Body, LiveMods } from "./types.ts";

/** The largest value either way; `twist` and `bend` in degrees, `noise` and `arrayOffset` in millimetres. */
const MOD_LIMITS = { twist: 720, bend: 180, arrayCount: 20, arrayOffset: 1000, subdiv: 2, noise: 20 } as const;

/** What is wrong with a body's live modifiers, or an empty text. A body without any is fine. */
export function modsError(mods: unknown): string {
  if (mods === undefined) return "";
  if (!isRecord(mods)) return "Neplatné modifikátory.";
  const strengths = ["twist", "bend", "noise"] as const;
  if (!strengths.every((key) => isEitherWay(mods[key], MOD_LIMITS[key]))) return "Modifikátor je mimo povolený rozsah.";
  if (!isAbsentOr(mods.subdiv, (levels) => isWholeWithin(levels, 0, MOD_LIMITS.subdiv))) {
    return "Vyhlazení může mít 0 až 2 úrovně.";
  }
  if (mods.array === undefined) return "";
  const array = mods.array;
  if (!isRecord(array) || !isWholeWithin(array.count, 1, MOD_LIMITS.arrayCount)) return "Pole může mít 1 až 20 kopií.";
  const offsets = [array.dx, array.dy, array.dz];
  return offsets.every((offset) => isEitherWay(offset, MOD_LIMITS.arrayOffset)) ? "" : "Rozestup pole je mimo rozsah.";
}

function isEitherWay(value: unknown, limit: number): boolean {
  return isAbsentOr(value, (present) => isWithin(present, -limit, limit));
}

/** Whether the modifiers change anything: zeros and an array of one copy do not. */
export function hasLiveMods(mods: LiveMods | null | undefined): mods is LiveMods {
  if (!mods) return false;
  return Boolean(mods.twist || mods.bend || mods.noise || (mods.subdiv ?? 0) > 0 || (mods.array?.count ?? 1) > 1);
}

/** How many times a part is shown in a row. */
export const copiesShown = ({ type, mods }: Body): number => (type === "cad" ? 1 : (mods?.array?.count ?? 1));
