/** What a slice is made with: the person's choices within their limits, and what follows from them. */
import type { SliceOptions } from "../printing-interface.ts";

export interface SlicerMaterial {
  readonly label: string;
  /** Temperatures in °C. */
  readonly nozzle: number;
  readonly bed: number;
  /** g/cm³ */
  readonly density: number;
  readonly flow: number;
  /** mm of filament drawn back at the end. */
  readonly retract: number;
}

const PLA: SlicerMaterial = { label: "PLA", nozzle: 210, bed: 60, density: 1.24, flow: 1, retract: 0.8 };
export const SLICER_MATERIALS: ReadonlyMap<string, SlicerMaterial> = new Map([
  ["PLA", PLA],
  ["PETG", { label: "PETG", nozzle: 240, bed: 75, density: 1.27, flow: 0.98, retract: 1 }],
  ["ABS", { label: "ABS", nozzle: 255, bed: 100, density: 1.04, flow: 0.98, retract: 0.8 }],
  ["ASA", { label: "ASA", nozzle: 255, bed: 100, density: 1.07, flow: 0.98, retract: 0.8 }],
  ["TPU", { label: "TPU", nozzle: 225, bed: 50, density: 1.21, flow: 1.05, retract: 0.4 }],
]);

/** Width of every line, in mm. */
export const LINE_WIDTH = 0.42;
/** Cross-section of the filament, in mm². */
export const FILAMENT_AREA = Math.PI * 0.875 ** 2;

export interface SliceSettings {
  readonly material: SlicerMaterial;
  readonly layerHeight: number;
  readonly walls: number;
  readonly infillPct: number;
  /** mm/s² */
  readonly accel: number;
  /** mm/s */
  readonly speeds: Readonly<Record<"print" | "outerWall" | "firstLayer" | "travel", number>>;
  readonly brim: boolean;
  readonly bed: { readonly x: number; readonly z: number };
  readonly printerName: string;
  readonly modelName: string;
}

export function sliceSettings(options: SliceOptions): SliceSettings {
  const speed = within(20, 600, options.speed || 120);
  const infill = Number(options.infillPct ?? Number.NaN);
  return {
    material: SLICER_MATERIALS.get(options.material ?? "") ?? PLA,
    layerHeight: within(0.08, 0.4, options.layerHeight || 0.2),
    walls: within(1, 6, Math.round(options.walls || 2)),
    infillPct: within(0, 100, Number.isNaN(infill) ? 15 : infill),
    accel: within(300, 50_000, options.accel || (speed < 200 ? 3000 : 10_000)),
    speeds: {
      print: speed,
      outerWall: 0.6 * speed,
      firstLayer: Math.min(45, 0.45 * speed),
      travel: Math.max(150, 1.4 * speed),
    },
    brim: options.brim ?? false,
    bed: { x: options.bedX || 255, z: options.bedZ || 255 },
    printerName: options.printerName ?? "Anycubic Kobra 3 V2",
    modelName: options.modelName ?? "Model",
  };
}

const within = (least: number, most: number, value: number): number => Math.min(most, Math.max(least, value));
