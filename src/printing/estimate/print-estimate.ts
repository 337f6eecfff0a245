/**
 * Print time and filament by the procedure of a slicer: the model is cut into layers, walls and infill are laid into every
 * layer, and every line is timed as the printer would run it.
 */
import type { ManifoldToplevel } from "manifold-3d";
import { refuseResin } from "../../core/model/nozzle.ts";
import { rounded } from "../../core/model/numbers.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { buildMesh, isUprightBetween, sliceMesh } from "../mesh-slicing.ts";
import type { EstimateProfile, EstimateResult, Feature } from "../printing-interface.ts";
import { linesOfLayer, type PrintedLines } from "./layer-lines.ts";
import { createLayers, type Layer } from "./layers.ts";
import { straightTime } from "./motion.ts";

const LAYERS_BETWEEN_REPORTS = 20;

interface EstimateOptions {
  /** Gets shares from 0 to below 1; the estimate goes on once it has settled. */
  onProgress?(share: number): unknown;
}

/** `triangles` holds nine numbers for each triangle, in mm with Y up. */
export async function estimatePrint(
  library: ManifoldToplevel,
  triangles: ArrayLike<number>,
  profile: EstimateProfile,
  { onProgress }: EstimateOptions = {},
): Promise<EstimateResult> {
  refuseResin(profile.nozzle);
  const mesh = buildMesh(triangles);
  const bottom = mesh.lowest[0] ?? 0;
  const height = mesh.highest.reduce((most, each) => Math.max(most, each), bottom) - bottom;
  if (!(height > 0)) throw new Refusal("Model nemá výšku.");
  const cuts = cutHeights(height, profile).map((cut) => bottom + cut);
  const layers = createLayers(library.CrossSection, profile, cuts.length, {
    at: (i) => sliceMesh(mesh, cuts[i]!),
    isSameAsBelow: (i) => isUprightBetween(mesh, cuts[i - 1]!, cuts[i]!),
  });
  const sums = createSums(profile);
  let below: Layer | undefined;
  let lines: PrintedLines[] = [];
  try {
    for (let i = 0; i < cuts.length; i++) {
      if (i % LAYERS_BETWEEN_REPORTS === 0) await onProgress?.(i / cuts.length);
      const layer = layers.at(i);
      if (!below || !isPrintedAlike(layer, below)) lines = linesOfLayer(layer, profile);
      sums.addLayer(lines);
      below = layer;
    }
  } finally {
    layers.release();
  }
  return { ...sums.total(), layers: cuts.length };
}

const isPrintedAlike = (a: Layer, b: Layer): boolean =>
  a.walls === b.walls && a.sparse === b.sparse && !a.solid.length && !b.solid.length;

/** Each layer is cut in its middle; the first one a little higher, where a rounded edge has its width. */
function cutHeights(height: number, { firstLayerHeight, firstSliceAt, layerHeight }: EstimateProfile): number[] {
  if (!(layerHeight > 0)) throw new Refusal("Výška vrstvy musí být větší než 0 mm.");
  const cuts = [firstLayerHeight * firstSliceAt];
  const middle = () => firstLayerHeight + (cuts.length - 0.5) * layerHeight;
  while (middle() < height - 1e-6) cuts.push(middle());
  return cuts;
}

function createSums(profile: EstimateProfile) {
  const features = new Map<Feature, { seconds: number; mm: number }>();
  const travel = travelTime(profile);
  let total = profile.startSeconds;
  let volume = 0;

  function add(feature: Feature, seconds: number, mm: number): void {
    const sum = features.get(feature) ?? { seconds: 0, mm: 0 };
    features.set(feature, { seconds: sum.seconds + seconds, mm: sum.mm + mm });
    total += seconds;
  }

  return {
    addLayer(lines: readonly PrintedLines[]): void {
      const slowing = coolingFactor(lines, profile);
      let travels = 0;
      for (const { feature, seconds, mm, ...line } of lines) {
        add(feature, seconds * slowing, mm);
        volume += line.volume;
        travels += line.travels;
      }
      add("Travel", travels * travel + profile.layerChangeSeconds, 0);
    },
    total(): Omit<EstimateResult, "layers"> {
      const extruded = volume * profile.flowRatio;
      const filament = Math.PI * (profile.filamentDiameter / 2) ** 2;
      return {
        seconds: total * profile.timeScale,
        grams: rounded((extruded / 1000) * profile.density, 2),
        meters: rounded(extruded / filament / 1000, 2),
        features: Object.fromEntries(features),
      };
    },
  };
}

/** A short layer is printed more slowly, so that it can cool; its travels are not. */
function coolingFactor(lines: readonly PrintedLines[], { slowLayerTime, minSpeed }: EstimateProfile): number {
  const seconds = lines.reduce((sum, line) => sum + line.seconds, 0);
  const mm = lines.reduce((sum, line) => sum + line.mm, 0);
  const wanted = Math.min(slowLayerTime, mm / minSpeed);
  return seconds > 0 && seconds < wanted ? wanted / seconds : 1;
}

function travelTime(profile: EstimateProfile): number {
  const { travelDist, speed, accel, accelToDecel, retractLen, retractSpeed, zHop, zSpeed, travelOverhead } = profile;
  const moving = straightTime(travelDist, speed.travel, accel.travel, accel.travel * accelToDecel);
  return moving + (2 * retractLen) / retractSpeed + (2 * zHop) / zSpeed + travelOverhead;
}
