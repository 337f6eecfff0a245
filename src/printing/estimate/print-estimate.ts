/**
 * Print time and filament by the procedure of a slicer: the model is cut into layers, walls and infill are laid into every
 * layer, and every line is timed as the printer would run it.
 */
import type { CrossSection, ManifoldToplevel } from "manifold-3d";
import { rounded } from "../../core/model/numbers.ts";
import { buildMesh, polyLen, scanLengths, sliceMesh } from "../mesh-slicing.ts";
import type { EstimateProfile, EstimateResult, Feature, PrintedFeature } from "../printing-interface.ts";
import { createLayers, type Layer } from "./layers.ts";
import { type Line, lineOf } from "./lines.ts";
import { polylineTime, segTime, straightTime } from "./motion.ts";

/** Areas in mm² below which nothing is printed. */
const NO_AREA = 0.01;
/** Lines of solid infill that follow one another without a travel. */
const LINES_BETWEEN_TRAVELS = 40;
const LAYERS_BETWEEN_REPORTS = 20;

export interface EstimateOptions {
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
  const mesh = buildMesh(triangles);
  const bottom = mesh.lowest[0] ?? 0;
  const height = mesh.highest.reduce((most, each) => Math.max(most, each), bottom) - bottom;
  if (!(height > 0)) throw new Error("Model nemá výšku.");
  const cuts = cutHeights(height, profile);
  const layers = createLayers(library.CrossSection, profile, cuts.length, (i) => sliceMesh(mesh, bottom + cuts[i]!));
  const sums = createSums(profile);
  try {
    for (let i = 0; i < cuts.length; i++) {
      if (i % LAYERS_BETWEEN_REPORTS === 0) await onProgress?.(i / cuts.length);
      sums.add(layers.at(i));
    }
  } finally {
    layers.release();
  }
  return { ...sums.total(), layers: cuts.length };
}

function cutHeights(height: number, { firstLayerHeight, firstSliceAt, layerHeight }: EstimateProfile): number[] {
  if (!(layerHeight > 0)) throw new Error("Výška vrstvy musí být větší než 0 mm.");
  const cuts = [firstLayerHeight * firstSliceAt];
  const middle = () => firstLayerHeight + (cuts.length - 0.5) * layerHeight;
  while (middle() < height - 1e-6) cuts.push(middle());
  return cuts;
}

interface Printed {
  seconds: number;
  mm: number;
}

/** Adds layer to layer what their lines cost. */
function createSums(profile: EstimateProfile) {
  const { accelToDecel, scv } = profile;
  const features = new Map<Feature, Printed>();
  const travel = travelTime(profile);
  let seconds = profile.startSeconds;
  let volume = 0;

  function addTo(feature: Feature, time: number, mm: number): void {
    const sum = features.get(feature) ?? { seconds: 0, mm: 0 };
    features.set(feature, { seconds: sum.seconds + time, mm: sum.mm + mm });
  }

  function add(layer: Layer): void {
    const printed = new Map<Feature, Printed>();
    let travels = 0;
    let path = 0;
    let extruding = 0;
    const line = (feature: PrintedFeature) => lineOf(feature, profile, layer.isFirst);

    function print(feature: Feature, flow: number, time: number, mm: number): void {
      const sum = printed.get(feature) ?? { seconds: 0, mm: 0 };
      printed.set(feature, { seconds: sum.seconds + time, mm: sum.mm + mm });
      extruding += time;
      path += mm;
      volume += mm * flow;
    }

    for (const [number, loops] of layer.walls.entries()) {
      const feature = number ? "Inner wall" : "Outer wall";
      const { speed, accel, flow } = line(feature);
      for (const loop of loops) {
        const time = polylineTime([...loop, loop[0]!].flat(), speed, accel, accel * accelToDecel, scv);
        print(feature, flow, time, polyLen(loop));
      }
      travels += loops.length;
    }

    for (const { feature, region } of layer.solid) {
      const { width, speed, accel, flow } = line(feature);
      const lengths = scanLengths(region.toPolygons(), width, solidAngle(feature, layer.index));
      const { zigJunction } = profile;
      let time = 0;
      let mm = 0;
      for (const length of lengths) {
        time += segTime(length, speed, accel, accel * accelToDecel, zigJunction, zigJunction) + width / zigJunction;
        mm += length + width;
      }
      print(feature, flow, time, mm);
      travels += Math.max(1, Math.ceil(lengths.length / LINES_BETWEEN_TRAVELS));
    }

    const sparse = layer.sparse.area();
    if (sparse > NO_AREA && profile.infill > 0) {
      const pattern = line("Sparse infill");
      const mm = sparseLength(layer.sparse, sparse, pattern.width, profile);
      print("Sparse infill", pattern.flow, mm * sparseSecondsPerMm(pattern, profile), mm);
      travels += Math.max(1, Math.ceil(mm / profile.sparseTravelEvery));
    }

    // A short layer is slowed down, so that it can cool; its travels are not.
    const wanted = Math.min(profile.slowLayerTime, path / profile.minSpeed);
    const slowing = extruding > 0 && extruding < wanted ? wanted / extruding : 1;
    for (const [feature, sum] of printed) addTo(feature, sum.seconds * slowing, sum.mm);
    const travelling = travels * travel + profile.layerChangeSeconds;
    addTo("Travel", travelling, 0);
    seconds += extruding * slowing + travelling;
  }

  function total(): Omit<EstimateResult, "layers"> {
    const extruded = volume * profile.flowRatio;
    const filament = Math.PI * (profile.filamentDiameter / 2) ** 2;
    return {
      seconds: seconds * profile.timeScale,
      grams: rounded((extruded / 1000) * profile.density, 2),
      meters: rounded(extruded / filament / 1000, 2),
      features: Object.fromEntries(features),
    };
  }

  return { add, total };
}

/** Solid infill crosses that of the layer below; bridges have one direction. */
const solidAngle = (feature: Feature, layer: number): number =>
  feature === "Bridge" ? 0 : (layer % 2 ? 1 : -1) * (Math.PI / 4);

function travelTime(profile: EstimateProfile): number {
  const { travelDist, speed, accel, accelToDecel, retractLen, retractSpeed, zHop, zSpeed, travelOverhead } = profile;
  const moving = straightTime(travelDist, speed.travel, accel.travel, accel.travel * accelToDecel);
  return moving + (2 * retractLen) / retractSpeed + (2 * zHop) / zSpeed + travelOverhead;
}

/** Sparse infill isn't laid line by line: its length follows from the area, in narrow strips from their outline. */
function sparseLength(region: CrossSection, area: number, width: number, profile: EstimateProfile): number {
  const outline = region.toPolygons().reduce((sum, loop) => sum + polyLen(loop), 0);
  const meanWidth = outline ? (2 * area) / outline : 0;
  const isNarrow = meanWidth > 0 && meanWidth < (width / profile.infill) * profile.narrowBelow;
  return isNarrow
    ? (outline / 2) * profile.sparseNarrowFactor
    : ((area * profile.infill) / width) * profile.sparsePathFactor;
}

const SAMPLE_SEGMENTS = 40;
const SAMPLE_DIRECTIONS = [0, Math.PI / 4, -Math.PI / 4, 0];

/** Measured on a piece of the zigzag that the infill makes. */
function sparseSecondsPerMm({ width, speed, accel }: Line, { infill, accelToDecel, scv }: EstimateProfile): number {
  const length = Math.max(0.5, (width / infill) * 0.68);
  const points = [0, 0];
  for (let i = 0; i < SAMPLE_SEGMENTS; i++) {
    const direction = SAMPLE_DIRECTIONS[i % SAMPLE_DIRECTIONS.length]!;
    points.push(points.at(-2)! + length * Math.cos(direction), points.at(-1)! + length * Math.sin(direction));
  }
  return polylineTime(points, speed, accel, accel * accelToDecel, scv) / (SAMPLE_SEGMENTS * length);
}
