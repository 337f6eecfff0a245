/** What other rooms may know of printing: types only. The composition root hands them the functions. */

import type { CheckRow } from "../core/platform/check-rows.ts";
import type { EstimateProfile, profileForPrinter } from "./estimate/profile.ts";
import type { slicedPrint } from "./made-gcode.ts";
import type { printerCatalog } from "./printer-catalog.ts";

export type { EstimateProfile };
export type ProfileForPrinter = typeof profileForPrinter;

export type Feature = PrintedFeature | "Travel";
export type PrintedFeature =
  | "Outer wall"
  | "Inner wall"
  | "Bottom surface"
  | "Top surface"
  | "Bridge"
  | "Internal Bridge"
  | "Internal solid infill"
  | "Sparse infill";

export interface EstimateResult {
  readonly seconds: number;
  readonly grams: number;
  readonly meters: number;
  readonly layers: number;
  /** Path in mm, and time before the profile's `timeScale`; in the order in which the features first appear. */
  readonly features: Readonly<Partial<Record<Feature, { readonly seconds: number; readonly mm: number }>>>;
}

/**
 * Estimates time and filament of a model in a worker, one after the other; takes the triangles over. An aborted signal ends
 * the work. `onProgress` gets shares from 0 to 1.
 */
export type EstimateInWorker = (
  triangles: Float32Array<ArrayBuffer>,
  profile: EstimateProfile,
  onProgress?: (share: number) => void,
  signal?: AbortSignal,
) => Promise<EstimateResult>;

export type PrinterCatalogEntry = (typeof printerCatalog)[number];

/** What the offline slicer is asked for; everything has a default. Lengths in mm, speeds in mm/s. */
export interface SliceOptions {
  readonly material?: string;
  /** The printer's; lines, and without a choice layers too, follow from it. */
  readonly nozzle?: number;
  readonly layerHeight?: number;
  readonly walls?: number;
  /** Density of the infill in per cent. */
  readonly infillPct?: number;
  readonly speed?: number;
  /** mm/s²; 0 lets it follow from the speed. */
  readonly accel?: number;
  /** The printer takes so many times longer than is reckoned. */
  readonly timeFactor?: number;
  readonly brim?: boolean;
  /** Width and depth of the bed, as the scene names its axes. */
  readonly bedX?: number;
  readonly bedZ?: number;
  readonly isDelta?: boolean | undefined;
  readonly printerName?: string;
  readonly modelName?: string;
}

/** Points in millimetres from the front left corner of the bed: x and y alternately. */
export type BedPath = Float32Array<ArrayBuffer>;

export interface SlicedLayer {
  /** Height of its top above the bed. */
  readonly z: number;
  /** Closed loops; the last point isn't a copy of the first. */
  readonly outer: readonly BedPath[];
  readonly inner: readonly BedPath[];
  readonly brim: readonly BedPath[];
  /** Two points for each line. */
  readonly infill: BedPath;
}

export interface SliceResult {
  readonly gcode: string;
  readonly layers: readonly SlicedLayer[];
  /** Width and depth in mm. */
  readonly bed: { readonly x: number; readonly z: number };
  /** The model lies turned by a quarter, or it wouldn't fit. */
  readonly isTurned: boolean;
  /** What of the model is thinner than this, in mm, is missing; 0 when nothing is. */
  readonly thinnest: number;
  readonly stats: {
    readonly layerCount: number;
    readonly grams: number;
    readonly meters: number;
    readonly minutes: number;
    /** Such as "1h 5m". */
    readonly timeText: string;
    /** Width, height and depth of the model. */
    readonly sizeMm: readonly [number, number, number];
    readonly totalLines: number;
  };
}

export interface SliceWatch {
  /** Gets shares from 0 to 1. */
  onProgress?(share: number): void;
  /** Ends the work when it is aborted. */
  readonly signal?: AbortSignal;
}

/** Turns a model into G-code, in a worker; takes the triangles over: nine numbers for each, in mm with Y up. */
export type SliceInWorker = (
  triangles: Float32Array<ArrayBuffer>,
  options?: SliceOptions,
  watch?: SliceWatch,
) => Promise<SliceResult>;

/** What a slicer says of a print. */
export interface SlicerFileInfo {
  readonly seconds?: number | undefined;
  /** In the slicer's order, without those that aren't used. */
  readonly filaments: readonly UsedFilament[];
  readonly source: "gcode" | "3mf";
}

export interface UsedFilament {
  readonly grams: number;
  readonly meters?: number | undefined;
  /** Material in capitals; may be empty, like the colour, which stands as the slicer wrote it. */
  readonly type: string;
  readonly color: string;
}

export type SlicedPrintOf = typeof slicedPrint;
export type SlicedPrint = NonNullable<ReturnType<SlicedPrintOf>>;

/** Reads G-code and sliced 3MF packages; a refusal is an error with the message to show. */
export type ReadSlicerFile = (file: File) => Promise<SlicerFileInfo>;

/** A part that a printer can't begin where it stands. */
export interface BadStart {
  /** Its number in the list of parts. */
  readonly part: number;
  /**
   * The part begins over nothing, or a place of it does; or it stands on a tip, an edge or a rounded underside, of which the
   * first layer holds next to nothing.
   */
  readonly kind: "in-air" | "place-in-air" | "on-tip";
  /** Above the bed, in mm. */
  readonly height: number;
}

/** What a print without supports makes of them: the height above the bed, in mm, of the lowest place that droops, if one does. */
export type Overhangs = "none" | "small" | number;

/**
 * Tells whether a file prints without supports, what stands against it, or that it couldn't be checked. The nozzle is the default
 * printer's unless another one is given.
 */
export type CheckSupports = (scope: string, signal: AbortSignal, nozzle?: number) => Promise<readonly CheckRow[]>;

/** Whether the whole model does; undefined where it can't be told. */
export type NeedsSupports = (signal: AbortSignal) => Promise<boolean | undefined>;
