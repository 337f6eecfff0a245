/** The lines of one layer: how long they are, and how long the printer runs along them. */
import { csArea, type Loop, NO_AREA, polyLen, scanLengths } from "../mesh-slicing.ts";
import type { EstimateProfile, PrintedFeature } from "../printing-interface.ts";
import type { Layer, SolidArea } from "./layers.ts";
import { type Line, lineOf } from "./lines.ts";
import { polylineTime, segTime } from "./motion.ts";

export interface PrintedLines {
  readonly feature: PrintedFeature;
  readonly seconds: number;
  readonly mm: number;
  /** Extruded, in mm³. */
  readonly volume: number;
  /** Ways to reach them without printing. */
  readonly travels: number;
}

/** The share of their room that walls fill at least. */
const LEAST_WALL = 0.9;
/** Lines of solid infill that follow one another without a travel. */
const LINES_BETWEEN_TRAVELS = 40;

export function linesOfLayer(layer: Layer, profile: EstimateProfile): PrintedLines[] {
  const height = layer.isFirst ? profile.firstLayerHeight : profile.layerHeight;
  /** Lines that want more than the whole room are narrower. Where they leave much of it there are more of them: in thin ribs. */
  function within(area: number, lines: readonly PrintedLines[], least = 0): PrintedLines[] {
    const room = (area * height) / lines.reduce((sum, { volume }) => sum + volume, 0);
    const more = Math.max(1, least && least * room);
    return lines.map(({ seconds, mm, volume, ...line }) => ({
      ...line,
      seconds: more * seconds,
      mm: more * mm,
      volume: Math.min(more, room) * volume,
    }));
  }
  return [
    ...within(layer.wallArea, walls(layer, profile), LEAST_WALL),
    ...layer.solid.flatMap((area) => {
      const lines = solidArea(area, layer, profile);
      // They hang free, and are thicker than the layer.
      return area.feature === "Bridge" ? lines : within(csArea(area.loops), [lines]);
    }),
    ...within(csArea(layer.sparse), sparseInfill(layer, profile)),
  ];
}

function walls({ walls: loopsOfWalls, isFirst }: Layer, profile: EstimateProfile): PrintedLines[] {
  return loopsOfWalls.map((loops, number) => {
    const feature = number ? "Inner wall" : "Outer wall";
    const { speed, accel, flow } = lineOf(feature, profile, isFirst);
    let [seconds, mm] = [0, 0];
    for (const loop of loops) {
      const closed = [...loop, loop[0]!].flat();
      seconds += polylineTime(closed, speed, accel, accel * profile.accelToDecel, profile.scv);
      mm += polyLen(loop);
    }
    return { feature, seconds, mm, volume: mm * flow, travels: loops.length };
  });
}

function solidArea({ feature, loops }: SolidArea, { isFirst, index }: Layer, profile: EstimateProfile): PrintedLines {
  const { zigJunction, accelToDecel } = profile;
  const { width, speed, accel, flow } = lineOf(feature, profile, isFirst);
  const lengths = scanLengths(loops, width, solidAngle(feature, index));
  let [seconds, mm] = [0, 0];
  for (const length of lengths) {
    seconds += segTime(length, speed, accel, accel * accelToDecel, zigJunction, zigJunction) + width / zigJunction;
    mm += length + width;
  }
  const travels = Math.max(1, Math.ceil(lengths.length / LINES_BETWEEN_TRAVELS));
  return { feature, seconds, mm, volume: mm * flow, travels };
}

/** Solid infill crosses that of the layer below; bridges have one direction. */
const solidAngle = (feature: PrintedFeature, layer: number): number =>
  feature === "Bridge" ? 0 : (layer % 2 ? 1 : -1) * (Math.PI / 4);

/** Up to this density no infill takes as long as solid lines. */
const USUAL_INFILL = 0.25;

/** Its zigzag isn't laid line by line, so a dense infill takes no longer to estimate. */
function sparseInfill(layer: Layer, profile: EstimateProfile): PrintedLines[] {
  const { sparse, isFirst } = layer;
  const area = csArea(sparse);
  if (area <= NO_AREA || !(profile.infill > 0)) return [];
  const line = lineOf("Sparse infill", profile, isFirst);
  const mm = sparseLength(sparse, area, line.width, profile);
  const seconds = mm * sparseSecondsPerMm(line, profile);
  const travels = Math.max(1, Math.ceil(mm / profile.sparseTravelEvery));
  const zigzag = { feature: "Sparse infill", seconds, mm, volume: mm * line.flow, travels } as const;
  if (profile.infill <= USUAL_INFILL) return [zigzag];
  // A dense one is all corners: straight lines fill the same area to the full in less time.
  const solid = solidArea({ feature: "Internal solid infill", loops: sparse }, layer, profile);
  return [solid.seconds < seconds ? { ...zigzag, seconds: solid.seconds, travels: solid.travels } : zigzag];
}

/** Follows from the area; narrow strips are filled from edge to edge, along their outline. */
function sparseLength(loops: readonly Loop[], area: number, width: number, profile: EstimateProfile): number {
  const outline = loops.reduce((sum, loop) => sum + polyLen(loop), 0);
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
