/** What a printer's nozzle decides: how wide its lines are, how high its layers, and how fast plastic runs through it. */
import { type ActivePrinter, USUAL_PRINTER } from "./bed-fit.ts";
import type { PrintableMaterial } from "./materials.ts";
import { czechNumber, rounded } from "./numbers.ts";
import { Refusal } from "./refusal.ts";

/** In mm: what is narrower belongs to a printer that hardens resin. */
const NARROWEST = 0.1;

/** Lines and layers are tuned for the usual nozzle. Those of another one are so many times as large. */
export const nozzleScale = (nozzle?: number): number => (nozzle || USUAL_PRINTER.nozzle) / USUAL_PRINTER.nozzle;

/** In mm, the finest first; the third is the usual one. */
export const layerHeights = (nozzle?: number): number[] =>
  [0.12, 0.16, 0.2, 0.28].map((height) => rounded(height * nozzleScale(nozzle), 2));

/** In mm³/s. A wide nozzle can't press more than its hot end melts. */
export const mostFlow = ({ maxVolumetric }: PrintableMaterial, nozzle?: number): number =>
  maxVolumetric * Math.min(1, nozzleScale(nozzle) ** 3);

/** Before estimates followed the nozzle, the factor of any but the usual one made up for that, and would now do it again. */
export const timeFactorOf = ({ timeFactor, nozzle, isTimedByNozzle }: Partial<ActivePrinter>): number =>
  isTimedByNozzle || nozzleScale(nozzle) === 1 ? timeFactor || 1 : 1;

export const isForResin = (nozzle?: number): nozzle is number => Boolean(nozzle && nozzle < NARROWEST);

export function refuseResin(nozzle?: number): void {
  if (!isForResin(nozzle)) return;
  throw new Refusal(
    `Trysku ${czechNumber(nozzle)} mm mají tiskárny na pryskyřici, a pro ty tu čas, spotřeba ani G-code nevznikne. Model ulož jako STL a otevři ho v jejich sliceru.`,
  );
}
