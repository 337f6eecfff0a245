/** The offline slicer: cuts a model into layers and fills each with the lines that a printer runs along. */

import type { ManifoldToplevel } from "manifold-3d";
import { mapped } from "../../core/model/axes.ts";
import { refuseResin } from "../../core/model/nozzle.ts";
import { rounded } from "../../core/model/numbers.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { createSkins } from "../layer-skins.ts";
import { buildMesh, isUprightBetween, sliceMesh } from "../mesh-slicing.ts";
import type { BedPath, SlicedLayer, SliceOptions, SliceResult } from "../printing-interface.ts";
import { cleaningLine } from "./cleaning-line.ts";
import { createGcodeWriter, HOME } from "./gcode-writer.ts";
import { createInfill } from "./infill.ts";
import { onBed } from "./on-bed.ts";
import { brimAround, type PrintedOutline, printedOutline } from "./printed-outline.ts";
import { createRoute } from "./route.ts";
import { sliceSettings } from "./slice-settings.ts";
import type { PrintedLoop } from "./walls.ts";

/** The length of the text has a limit. */
const MOST_LAYERS = 1800;
/** Solid layers over each bottom and under each top. */
const SOLID_LAYERS = 3;
const LAYERS_BETWEEN_REPORTS = 20;
/** In mm: an edge that runs out sharply is missing in less, and nobody sees it. */
const SEEN = 0.5;

/** `triangles` holds nine numbers for each triangle, in mm with Y up. `onProgress` gets shares from 0 to below 1. */
export function sliceMeshesToGcode(
  { CrossSection: Region }: ManifoldToplevel,
  triangles: ArrayLike<number>,
  options: SliceOptions = {},
  onProgress?: (share: number) => void,
): SliceResult {
  refuseResin(options.nozzle);
  const settings = sliceSettings(options);
  const { layerHeight, lineWidth, bed } = settings;
  const { placed, size, isTurned } = onBed(triangles, settings);
  const mesh = buildMesh(placed);
  const count = layerCount(size[1], layerHeight);
  const cutAt = (index: number) => Math.min((index + 0.5) * layerHeight, size[1] - 0.01);
  const skins = createSkins<PrintedOutline>(
    { count, bottomLayers: SOLID_LAYERS, topLayers: SOLID_LAYERS, solidOpen: lineWidth },
    (index, below) =>
      below && isUprightBetween(mesh, cutAt(index - 1), cutAt(index))
        ? below
        : printedOutline(Region, sliceMesh(mesh, cutAt(index)), settings),
  );
  const infill = createInfill(settings);
  const [width, , depth] = isTurned ? size.toReversed() : size;
  const cleaning = cleaningLine(width!, depth!, settings);
  const route = createRoute(cleaning?.[1] ?? HOME, settings);
  const writer = createGcodeWriter(settings, cleaning);
  const layers: SlicedLayer[] = [];
  /** So many layers in a row, up to the current one and at most, have a place that is too thin. */
  let [thinLayers, mostThinLayers] = [0, 0];
  try {
    for (let index = 0; index < count; index++) {
      if (index % LAYERS_BETWEEN_REPORTS === 0) onProgress?.(index / count);
      const { outline, solid, sparse } = skins.at(index);
      const isFirst = index === 0;
      const zigzags = infill(index, solid, sparse);
      const layer: SlicedLayer = {
        z: (index + 1) * layerHeight,
        outer: outline.outerWall.map(loopOf),
        inner: outline.innerWalls.map(loopOf),
        brim: isFirst && settings.brim ? brimAround(Region, outline.region, settings) : [],
        infill: joinedPaths(zigzags),
      };
      layers.push(layer);
      thinLayers = outline.isTooThin ? thinLayers + 1 : 0;
      mostThinLayers = Math.max(mostThinLayers, thinLayers);
      writer.printLayer(index, layer.z, (pen) => route(pen, { ...outline, brim: layer.brim, infill: zigzags }));
    }
  } finally {
    skins.release();
  }
  if (!layers.some(({ outer, inner, infill }) => outer.length || inner.length || infill.length)) {
    throw new Refusal("Model neobsahuje žádné tisknutelné plochy.");
  }
  const { gcode, stats } = writer.finish();
  const sizeMm = mapped(size, (side) => rounded(side, 1));
  const thinnest = mostThinLayers * layerHeight > SEEN ? settings.thinnest : 0;
  return { gcode, layers, bed, isTurned, thinnest, stats: { ...stats, layerCount: count, sizeMm } };
}

/** A hair of the model's top isn't worth a layer: sizes come with rounding errors. */
const layerCount = (height: number, layerHeight: number): number =>
  Math.min(MOST_LAYERS, Math.max(1, Math.ceil((height - 0.001) / layerHeight)));

/** A single line is shown as a loop that leads there and back. */
function loopOf({ path, widths }: PrintedLoop): BedPath {
  if (!widths) return path;
  const back = Array.from({ length: widths.length - 1 }, (_, i) =>
    path.subarray(2 * (widths.length - i - 1)).slice(0, 2),
  );
  return joinedPaths([path, ...back]);
}

function joinedPaths(paths: readonly BedPath[]): BedPath {
  const joined = new Float32Array(paths.reduce((length, path) => length + path.length, 0));
  let end = 0;
  for (const path of paths) {
    joined.set(path, end);
    end += path.length;
  }
  return joined;
}
