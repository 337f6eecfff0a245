/** What a slice is made with: the person's choices within their limits, and what follows from them. */

import { type ActivePrinter, USUAL_PRINTER } from "../../core/model/bed-fit.ts";
import { type PrintableMaterial, printableMaterial } from "../../core/model/materials.ts";
import { layerHeights, mostFlow, nozzleScale } from "../../core/model/nozzle.ts";
import { clamped, rounded } from "../../core/model/numbers.ts";
import type { SliceOptions } from "../printing-interface.ts";

export interface SliceSettings {
  readonly material: PrintableMaterial;
  /** What the nozzle lets through of it, in mm³/s. */
  readonly mostFlow: number;
  readonly lineWidth: number;
  /** No line is laid into what is thinner, in mm. */
  readonly thinnest: number;
  readonly layerHeight: number;
  readonly walls: number;
  readonly infillPct: number;
  /** mm/s² */
  readonly accel: number;
  /** mm/s */
  readonly speeds: Readonly<Record<"print" | "outerWall" | "firstLayer" | "travel", number>>;
  readonly timeFactor: number;
  readonly brim: boolean;
  /** A round one has its 0 in the middle; everything here counts from the front left corner of the square around it. */
  readonly bed: { readonly x: number; readonly z: number; readonly isRound?: boolean };
  readonly printerName: string;
  readonly modelName: string;
}

export function sliceSettings(options: SliceOptions): SliceSettings {
  const speed = clamped(options.speed || 120, 20, 600);
  const infill = Number(options.infillPct ?? Number.NaN);
  const material = printableMaterial(options.material);
  const scale = nozzleScale(options.nozzle);
  return {
    material,
    mostFlow: mostFlow(material, options.nozzle),
    lineWidth: 0.42 * scale,
    thinnest: 0.1 * scale,
    layerHeight: rounded(
      clamped(options.layerHeight || layerHeights(options.nozzle)[2]!, 0.08 * scale, 0.4 * scale),
      3,
    ),
    walls: clamped(Math.round(options.walls || 2), 1, 6),
    infillPct: clamped(Number.isNaN(infill) ? 15 : infill, 0, 100),
    accel: clamped(options.accel || (speed < 200 ? 3000 : 10_000), 300, 50_000),
    speeds: {
      print: speed,
      outerWall: 0.6 * speed,
      firstLayer: Math.min(45, 0.45 * speed),
      travel: Math.max(150, 1.4 * speed),
    },
    timeFactor: options.timeFactor || 1,
    brim: options.brim ?? false,
    bed: {
      x: options.bedX || USUAL_PRINTER.bedX,
      z: options.bedZ || USUAL_PRINTER.bedY,
      ...(options.isDelta && { isRound: true }),
    },
    printerName: options.printerName ?? USUAL_PRINTER.name,
    modelName: options.modelName ?? "Model",
  };
}

/** What the slicer must know of a printer. */
export const onPrinter = ({ name, nozzle, bedX, bedY, accel, timeFactor, isDelta }: ActivePrinter): SliceOptions => {
  return { printerName: name, nozzle, bedX, bedZ: bedY, accel, timeFactor, isDelta };
};
