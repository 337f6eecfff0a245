/** The offline slicer: cuts a model into layers and fills each with the lines that a printer runs along. */
import type { CrossSection, ManifoldToplevel } from "manifold-3d";
import { rounded } from "../../core/model/numbers.ts";
import { createShells, shrunk } from "../layer-shells.ts";
import { buildMesh, isUprightBetween, type Loop, polyArea, scanLines, sliceMesh } from "../mesh-slicing.ts";
import type { BedPath, SlicedLayer, SliceOptions, SliceResult } from "../printing-interface.ts";
import { createGcodeWriter } from "./gcode-writer.ts";
import { bedPath, type PrintedLoop, type PrintedOutline, printedOutline } from "./printed-outline.ts";
import { LINE_WIDTH, type SliceSettings, sliceSettings } from "./slice-settings.ts";

/** The length of the text has a limit. */
const MOST_LAYERS = 1800;
/** Solid layers over each bottom and under each top. */
const SOLID_LAYERS = 3;
const BRIM_LOOPS = 6;
const LAYERS_BETWEEN_REPORTS = 20;

/** `triangles` holds nine numbers for each triangle, in mm with Y up. `onProgress` gets shares from 0 to below 1. */
export function sliceMeshesToGcode(
  { CrossSection: Region }: ManifoldToplevel,
  triangles: ArrayLike<number>,
  options: SliceOptions = {},
  onProgress?: (share: number) => void,
): SliceResult {
  const settings = sliceSettings(options);
  const { layerHeight, speeds, bed } = settings;
  const { placed, size } = onBed(triangles, settings);
  const mesh = buildMesh(placed);
  const count = layerCount(size[1], layerHeight);
  const cutAt = (index: number) => Math.min((index + 0.5) * layerHeight, size[1] - 0.01);
  const shells = createShells<PrintedOutline>(
    { count, bottomLayers: SOLID_LAYERS, topLayers: SOLID_LAYERS, solidOpen: LINE_WIDTH },
    (index, below) =>
      below && isUprightBetween(mesh, cutAt(index - 1), cutAt(index))
        ? below
        : printedOutline(Region, sliceMesh(mesh, cutAt(index)), settings.walls),
  );
  const infill = createInfill(settings);
  const writer = createGcodeWriter(settings);
  const layers: SlicedLayer[] = [];
  try {
    for (let index = 0; index < count; index++) {
      if (index % LAYERS_BETWEEN_REPORTS === 0) onProgress?.(index / count);
      const { outline, solid, sparse } = shells.at(index);
      const isFirst = index === 0;
      const layer: SlicedLayer = {
        z: (index + 1) * layerHeight,
        outer: outline.outerWall.map(({ path }) => path),
        inner: outline.innerWalls.map(({ path }) => path),
        brim: isFirst && settings.brim ? brimAround(Region, outline.region, settings) : [],
        infill: infill(index, solid, sparse),
      };
      layers.push(layer);
      const speed = isFirst ? speeds.firstLayer : speeds.print;
      const printWalls = (loops: readonly PrintedLoop[], wallSpeed: number) => {
        for (const { path, width } of loops) writer.printLoop(path, wallSpeed, width);
      };
      writer.beginLayer(index, layer.z);
      for (const path of layer.brim) writer.printLoop(path, speed);
      printWalls(outline.outerWall, isFirst ? speed : speeds.outerWall);
      printWalls(outline.innerWalls, speed);
      writer.printLines(layer.infill, speed);
    }
  } finally {
    shells.release();
  }
  const { gcode, stats } = writer.finish();
  const sizeMm = size.map((side) => rounded(side, 1)) as [number, number, number];
  return { gcode, layers, bed, stats: { ...stats, layerCount: count, sizeMm } };
}

/** A hair of the model's top isn't worth a layer: sizes come with rounding errors. */
const layerCount = (height: number, layerHeight: number): number =>
  Math.min(MOST_LAYERS, Math.max(1, Math.ceil((height - 0.001) / layerHeight)));

/** Triangles that are lower than this lie flat. */
const FLAT = 1e-6;

/** Stands the model in the middle of the bed: Y stays up, X runs to the right and Z from the model's front to its back. */
function onBed(triangles: ArrayLike<number>, { bed }: SliceSettings) {
  if (!triangles.length) throw new Error("Ve scéně nejsou žádné díly ke slicování.");
  const printable: number[] = [];
  for (let first = 0; first < triangles.length; first += 9) {
    const [a, b, c] = [triangles[first + 1]!, triangles[first + 4]!, triangles[first + 7]!];
    // The cuts are horizontal, too, and never meet a flat triangle. One with a missing number isn't higher either.
    if (Math.max(a, b, c) - Math.min(a, b, c) > FLAT)
      for (let i = first; i < first + 9; i++) printable.push(triangles[i]!);
  }
  const [x, y, z] = [0, 1, 2].map((axis) => range(printable, axis)) as [Range, Range, Range];
  if (!Number.isFinite(x.size + y.size + z.size)) throw new Error("Model neobsahuje žádné tisknutelné plochy.");
  const placed = new Float64Array(printable.length);
  for (let i = 0; i < placed.length; i += 3) {
    placed[i] = printable[i]! - x.middle + bed.x / 2;
    placed[i + 1] = printable[i + 1]! - y.least;
    placed[i + 2] = z.middle - printable[i + 2]! + bed.z / 2;
  }
  return { placed, size: [x.size, y.size, z.size] as const };
}

type Range = ReturnType<typeof range>;

function range(positions: readonly number[], axis: number) {
  let [least, most] = [Infinity, -Infinity];
  for (let i = axis; i < positions.length; i += 3) {
    least = Math.min(least, positions[i]!);
    most = Math.max(most, positions[i]!);
  }
  return { least, size: most - least, middle: (least + most) / 2 };
}

/** Loops around the model that touch it and one another, as far as the bed has room for them. */
function brimAround(Region: ManifoldToplevel["CrossSection"], region: CrossSection, { bed }: SliceSettings): BedPath[] {
  const outlines = region.toPolygons().filter((loop) => polyArea(loop) > 0);
  const filled = new Region(outlines.length ? outlines : [[]], "NonZero");
  try {
    return Array.from({ length: BRIM_LOOPS }, (_, i) => {
      const grown = shrunk(filled, -(i + 0.5) * LINE_WIDTH);
      const loops = grown.toPolygons();
      grown.delete();
      return loops.filter((loop) => loop.every(([x, y]) => x >= 0 && y >= 0 && x <= bed.x && y <= bed.z));
    })
      .flat()
      .map(bedPath);
  } finally {
    filled.delete();
  }
}

/** Shorter lines would hardly be seen, and each takes a move to get there. */
const SHORTEST_LINE = 0.3;

/** Fills layers from the bottom up with parallel lines that cross those of the layer below. */
function createInfill({ infillPct }: SliceSettings) {
  const sparseSpacing = infillPct > 0 ? Math.max(LINE_WIDTH, (100 / infillPct) * LINE_WIDTH) : Infinity;
  /** What the last layers got, by their direction: upright parts are the same from layer to layer. */
  const last: { area: CrossSection; path: BedPath }[] = [];

  return function fill(index: number, solid: CrossSection | undefined, sparse: CrossSection): BedPath {
    const known = last[index % 2];
    if (!solid && known?.area === sparse) return known.path;
    const angle = (index % 2 ? -1 : 1) * (Math.PI / 4);
    const path = Float32Array.from([
      ...(solid ? parallelLines(solid.toPolygons(), LINE_WIDTH, angle) : []),
      ...parallelLines(sparse.toPolygons(), sparseSpacing, angle),
    ]);
    if (!solid) last[index % 2] = { area: sparse, path };
    return path;
  };
}

function parallelLines(loops: readonly Loop[], spacing: number, angle: number): number[] {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const path: number[] = [];
  if (spacing === Infinity) return path;
  scanLines(loops, spacing, angle, (from, to, across) => {
    if (to - from < SHORTEST_LINE) return;
    for (const along of [from, to]) path.push(along * cos - across * sin, along * sin + across * cos);
  });
  return path;
}
