/** What a part is printed from: a spool of the stock, or some filament of a kind. */
import { spoolSwatch } from "../../core/model/filament-catalog.ts";
import { PLA, printableMaterial } from "../../core/model/materials.ts";
import type { SpoolRecord } from "../../core/model/workshop-records.ts";
import type { UsedFilament } from "../../printing/printing-interface.ts";

/** "spool:" with the spool's id, or "gen:" with the material. */
export type MaterialChoice = string;

export const spoolChoice = ({ id }: SpoolRecord): MaterialChoice => `spool:${id}`;
export const genericChoice = (material: string): MaterialChoice => `gen:${material}`;

export const chosenSpool = (choice: MaterialChoice, spools: readonly SpoolRecord[]): SpoolRecord | undefined =>
  spools.find((spool) => spoolChoice(spool) === choice);

export const chosenMaterial = (choice: MaterialChoice, spools: readonly SpoolRecord[]): string =>
  (choice.startsWith("gen:") ? choice.slice(4) : chosenSpool(choice, spools)?.material) || PLA.label;

/** A colour that is farther away is another one; red, green and blue span 0 to 255 each. */
const SAME_COLOR = 90;
const UNKNOWN = 999;

/** What of the stock a slicer's filament most likely is. */
export function matchingChoice({ type, color }: UsedFilament, spools: readonly SpoolRecord[]): MaterialChoice {
  const material = type || PLA.label;
  const [nearest] = spools
    .filter((spool) => (spool.material || PLA.label).toUpperCase() === material)
    .map((spool) => ({ spool, distance: colorDistance(spoolSwatch(spool), color) }))
    .sort((a, b) => a.distance - b.distance);
  if (nearest && (!color || nearest.distance < SAME_COLOR)) return spoolChoice(nearest.spool);
  return genericChoice(printableMaterial(material).label);
}

function colorDistance(one: string, other: string): number {
  const [a, b] = [channels(one), channels(other)];
  return a && b ? Math.hypot(...a.map((value, i) => value - (b[i] ?? 0))) : UNKNOWN;
}

function channels(color: string): number[] | undefined {
  const [, digits] = /^#?([\da-f]{6})$/i.exec(color) ?? [];
  return digits?.match(/../g)?.map((pair) => Number.parseInt(pair, 16));
}
