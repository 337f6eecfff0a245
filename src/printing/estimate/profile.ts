import type { ActivePrinter } from "../../core/model/bed-fit.ts";
import { FILAMENT_DIAMETER, PLA, type PrintableMaterial, printableMaterial } from "../../core/model/materials.ts";
import { layerHeights, mostFlow, nozzleScale } from "../../core/model/nozzle.ts";

export type EstimateProfile = Readonly<typeof KOBRA3V2_PROFILE>;

/**
 * All that a slicer's profile and a printer's motion settings say. Lengths in mm, speeds in mm/s, accelerations in mm/s². All
 * others are scaled from this one: a 0.4 mm nozzle, 0.2 mm layers, PLA.
 */
export const KOBRA3V2_PROFILE = {
  name: "Anycubic Kobra 3 V2 · 0,20 mm Standard",
  layerHeight: 0.2,
  firstLayerHeight: 0.2,
  walls: 2,
  /** Solid layers under a top surface, and over a bottom one. */
  topLayers: 5,
  bottomLayers: 3,
  /** Density of the sparse infill, from 0 to 1. */
  infill: 0.15,
  /** Widths of lines. */
  lw: { outer: 0.42, inner: 0.45, sparse: 0.45, solid: 0.42, top: 0.42, first: 0.5 },
  nozzle: 0.4,
  speed: {
    outer: 130,
    inner: 200,
    sparse: 300,
    solid: 130,
    top: 130,
    first: 45,
    firstInfill: 45,
    bridge: 30,
    internalBridge: 45,
    travel: 350,
  },
  accel: {
    outer: 5000,
    inner: 6000,
    sparse: 5000,
    solid: 10_000,
    top: 2000,
    first: 500,
    bridge: 5000,
    travel: 10_000,
    default: 10_000,
  },
  /** A deceleration is the acceleration times this. */
  accelToDecel: 0.5,
  /** `maxVolumetric` is what the hot end can melt, in mm³/s; a layer that takes less than `slowLayerTime` is slowed down. */
  ...limitsOf(PLA),
  /** Speed at which a right-angled corner is passed. */
  scv: 9,
  /** No layer is slowed down below it. */
  minSpeed: 20,
  retractLen: 1,
  retractSpeed: 60,
  zHop: 0.4,
  zSpeed: 15,
  flowRatio: 1,
  filamentDiameter: FILAMENT_DIAMETER,
  bridgeFlow: 0.9,
  startSeconds: 2,
  layerChangeSeconds: 0.25,
  /** Seconds and assumed length of one travel. */
  travelOverhead: 0,
  travelDist: 8,
  /** How far the layer below must reach for an area not to count as a bridge. */
  bridgeAnchor: 2,
  /** The path of sparse infill relative to its area, and to half its outline where the area is narrow. */
  sparsePathFactor: 1.18,
  sparseNarrowFactor: 0.98,
  /** An area is narrow when its mean width is under this share of the infill's spacing. */
  narrowBelow: 0.5,
  /** Speed at the turns of solid infill. */
  zigJunction: 20,
  /** Solid infill and internal bridges in strips narrower than twice these are left out. */
  solidOpen: 0.6,
  ibridgeOpen: 1.5,
  fillRule: "NonZero" as const,
  timeScale: 1.02,
  /** One travel for this much sparse infill. */
  sparseTravelEvery: 100,
  /** How far a simplified outline may leave the real one. */
  resolution: 0.0125,
  /** The share of its height at which the first layer is cut. */
  firstSliceAt: 0.75,
};

/** Speed of a printer that prints as fast as the base profile. */
const BASE_SPEED = 200;
const SLOW_PRINTER_ACCELERATION = 0.3;

/** The profile of any printer: its speeds and accelerations in proportion, everything else as in the base profile. */
export const profileForPrinter = (
  printer: Partial<ActivePrinter> = {},
  material: string = PLA.label,
  overrides: Partial<EstimateProfile> = {},
): EstimateProfile => ({
  ...KOBRA3V2_PROFILE,
  ...motionOf(Number(printer.speed) || 0, Number(printer.accel) || 0, printer.name ?? ""),
  ...linesThrough(Number(printer.nozzle) || KOBRA3V2_PROFILE.nozzle),
  ...limitsOf(printableMaterial(material), printer.nozzle),
  ...overrides,
});

function linesThrough(nozzle: number) {
  const { lw, solidOpen, ibridgeOpen } = KOBRA3V2_PROFILE;
  const scale = nozzleScale(nozzle);
  const [, , layerHeight = 0] = layerHeights(nozzle);
  const openings = { solidOpen: solidOpen * scale, ibridgeOpen: ibridgeOpen * scale };
  return { nozzle, layerHeight, firstLayerHeight: layerHeight, lw: scaled(lw, scale), ...openings };
}

function limitsOf(material: PrintableMaterial, nozzle?: number) {
  const { density, slowLayerTime } = material;
  return { density, maxVolumetric: mostFlow(material, nozzle), slowLayerTime };
}

function motionOf(speed: number, accel: number, name: string): Pick<EstimateProfile, "speed" | "accel"> {
  const base = KOBRA3V2_PROFILE;
  // The base profile was measured on this very family.
  if (!(speed > 0) || /kobra 3/i.test(name)) return base;
  const ratio = Math.min(3, Math.max(0.2, speed / BASE_SPEED));
  const slow = speed < BASE_SPEED ? SLOW_PRINTER_ACCELERATION : 1;
  const { first, firstInfill, bridge, internalBridge } = base.speed;
  return {
    speed: { ...scaled(base.speed, ratio), first, firstInfill, bridge, internalBridge },
    accel: scaled(base.accel, accel > 0 ? accel / base.accel.default : slow),
  };
}

const scaled = <Key extends string>(values: Readonly<Record<Key, number>>, factor: number): Record<Key, number> =>
  Object.fromEntries(Object.entries<number>(values).map(([key, value]) => [key, value * factor])) as Record<
    Key,
    number
  >;
