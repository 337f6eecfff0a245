import type { EstimateProfile, PrintedFeature } from "../printing-interface.ts";

/** How the lines of one feature are printed. */
export interface Line {
  readonly width: number;
  readonly speed: number;
  readonly accel: number;
  /** Cross-section of what is extruded, in mm². */
  readonly flow: number;
}

type Settings = readonly [
  width: keyof EstimateProfile["lw"] | "nozzle",
  speed: keyof EstimateProfile["speed"],
  accel: keyof EstimateProfile["accel"],
];

const SETTINGS: Readonly<Record<PrintedFeature, Settings>> = {
  "Outer wall": ["outer", "outer", "outer"],
  "Inner wall": ["inner", "inner", "inner"],
  "Bottom surface": ["first", "firstInfill", "first"],
  "Top surface": ["top", "top", "top"],
  Bridge: ["nozzle", "bridge", "bridge"],
  "Internal Bridge": ["solid", "internalBridge", "bridge"],
  "Internal solid infill": ["solid", "solid", "solid"],
  "Sparse infill": ["sparse", "sparse", "sparse"],
};
const ON_FIRST_LAYER: Readonly<Partial<Record<PrintedFeature, Settings>>> = {
  "Outer wall": ["first", "first", "first"],
  "Inner wall": ["first", "first", "first"],
  "Sparse infill": ["sparse", "firstInfill", "first"],
};

export function lineOf(feature: PrintedFeature, profile: EstimateProfile, isFirst: boolean): Line {
  const [widthOf, speedOf, accelOf] = (isFirst && ON_FIRST_LAYER[feature]) || SETTINGS[feature];
  const width = widthOf === "nozzle" ? profile.nozzle : profile.lw[widthOf];
  const pressed = crossSection(width, isFirst ? profile.firstLayerHeight : profile.layerHeight);
  return {
    width,
    // The hot end cannot melt more than that.
    speed: Math.min(profile.speed[speedOf], profile.maxVolumetric / pressed),
    accel: profile.accel[accelOf],
    // A bridge hangs free, and stays round.
    flow: feature === "Bridge" ? Math.PI * (profile.nozzle / 2) ** 2 * profile.bridgeFlow : pressed,
  };
}

/** A line pressed onto the layer below: a rectangle between two half-discs. */
const crossSection = (width: number, height: number): number => (width - height) * height + Math.PI * (height / 2) ** 2;
