/** The plate that carries a QR code, lying on the bed: centred on the origin, its top toward +Y, its raised side up. */
import type { CrossSection, Manifold } from "manifold-3d";
import type { SolidShop } from "../../core/geometry/solids.ts";
import type { QrMatrix } from "../../core/model/qr-modules.ts";
import type { Vec2 } from "../../core/model/types.ts";
import { type CaptionBitmap, type Run, runsOf } from "./runs.ts";

/** `top` is an ear for a key ring, `corners` are two holes for a wall. */
type HoleStyle = "none" | "top" | "corners";

/** Lengths are in millimetres. */
export interface PlaqueSpec {
  readonly matrix: QrMatrix;
  readonly width: number;
  /** The plate's thickness. */
  readonly baseT: number;
  /** How far the code stands out of the plate. */
  readonly relief: number;
  readonly cornerRadius: number;
  readonly showFrame: boolean;
  readonly holeStyle: HoleStyle;
  readonly captionBitmap?: CaptionBitmap | undefined;
  /** Where the frame must not stand out, seen from the middle of the lower edge. */
  readonly covered?: readonly Vec2[];
}

export interface Plaque {
  readonly base: Manifold;
  /** Code, frame and caption. */
  readonly accent: Manifold;
  readonly width: number;
  /** From the lower edge to the top. */
  readonly plateH: number;
  readonly thickness: number;
  /** Of the corners. */
  readonly radius: number;
  readonly finest: Finest;
}

/** The widths of what is drawn finest (mm): a printer can't draw everything. */
export interface Finest {
  readonly module: number;
  readonly letter?: number;
}

const BEVEL = 0.45;
/** The raised layer reaches into the plate, so that the two grow together. */
const SINK = 0.12;
/** The least margin that keeps a code clear of the corner holes: no camera finds one without its corners. */
const BESIDE_HOLES = 5.8;
/** Finer pieces can't be printed. */
const FINEST = 0.08;

export function buildPlaqueParts(shop: SolidShop, spec: PlaqueSpec): Plaque {
  const { lib, keep } = shop;
  const { width, baseT, relief, holeStyle, captionBitmap } = spec;
  const caption = captionBitmap?.runs.length ? captionBitmap : undefined;
  const captionBand = caption ? Math.max(10.5, 0.21 * width) : 0;
  const topEar = holeStyle === "top" ? 6.5 : 0;
  const plateH = width + captionBand + topEar;
  const radius = Math.max(1.2, Math.min(spec.cornerRadius, 0.2 * width));

  const drills = holesOf(holeStyle, width, plateH).map(([x, y, r, segments]) =>
    keep(keep(lib.CrossSection.circle(r, segments)).translate([x, y])),
  );
  const rods = drills.map((drill) => keep(keep(drill.extrude(baseT + 4)).translate([0, 0, -2])));
  const slab = beveledPlateZ(shop, width, plateH, radius, baseT);

  const tiles = codeTiles(spec, (captionBand - topEar) / 2);
  if (caption) tiles.push(...captionTiles(spec, caption, captionBand, -plateH / 2));
  const finest = {
    module: codeSide(spec) / spec.matrix.length,
    ...(caption && { letter: strokeOf(caption) * captionPitch(spec, caption, captionBand) }),
  };
  const raised = [keep(new lib.CrossSection(tiles))];
  if (spec.showFrame) raised.push(frame(shop, spec, plateH, radius));
  const layer = keep(lib.CrossSection.difference([keep(lib.CrossSection.union(raised)), ...drills]));

  return {
    base: keep(lib.Manifold.difference([slab, ...rods])),
    accent: keep(keep(layer.extrude(SINK + relief)).translate([0, 0, baseT - SINK])),
    width,
    plateH,
    thickness: baseT,
    radius,
    finest,
  };
}

export function roundedRect2D({ lib, keep }: SolidShop, w: number, h: number, r: number): CrossSection {
  const radius = Math.max(0.4, Math.min(r, 0.45 * Math.min(w, h)));
  const corner = keep(lib.CrossSection.circle(radius, 24));
  const [x, y] = [w / 2 - radius, h / 2 - radius];
  const corners = [-x, x].flatMap((dx) => [-y, y].map((dy) => keep(corner.translate([dx, dy]))));
  return keep(lib.CrossSection.hull(corners));
}

/** A slab on the bed with rounded corners and chamfered edges. */
export function beveledPlateZ(shop: SolidShop, w: number, h: number, r: number, height: number): Manifold {
  const { lib, keep } = shop;
  const bevel = Math.min(BEVEL, height / 4, 0.45 * r);
  const slice = (inset: number, from: number, to: number) => {
    const outline = roundedRect2D(shop, w - 2 * inset, h - 2 * inset, Math.max(0.4, r - inset));
    return keep(keep(outline.extrude(to - from)).translate([0, 0, from]));
  };
  if (bevel < 0.15) return slice(0, 0, height);
  const skin = 0.05;
  const slices = [slice(bevel, 0, skin), slice(0, bevel, height - bevel), slice(bevel, height - skin, height)];
  return keep(lib.Manifold.hull(slices));
}

function holesOf(
  style: HoleStyle,
  width: number,
  plateH: number,
): [x: number, y: number, r: number, segments: number][] {
  if (style === "top") return [[0, plateH / 2 - 4, 2.2, 28]];
  if (style === "corners") return [-1, 1].map((side) => [side * (width / 2 - 4.5), plateH / 2 - 4.5, 1.8, 24]);
  return [];
}

function frame(shop: SolidShop, { width, covered }: PlaqueSpec, plateH: number, radius: number): CrossSection {
  const { lib, keep } = shop;
  const inset = Math.max(1.2, 0.025 * width);
  const bar = Math.max(1.4, Math.min(2.6, 0.036 * width));
  const outline = (edge: number, smallest: number) =>
    roundedRect2D(shop, width - 2 * edge, plateH - 2 * edge, Math.max(smallest, radius - edge));
  const cuts = [outline(inset + bar, 0.6)];
  if (covered)
    cuts.push(keep(keep(new lib.CrossSection([covered.map(([x, y]) => [x, y])])).translate([0, -plateH / 2])));
  return keep(lib.CrossSection.difference([outline(inset, 0.8), ...cuts]));
}

type Tile = [number, number][];

function codeSide({ width, showFrame, holeStyle }: PlaqueSpec): number {
  const usual = showFrame ? Math.max(4.6, 0.095 * width) : Math.max(3.2, 0.07 * width);
  const margin = holeStyle === "corners" ? Math.max(BESIDE_HOLES, usual) : usual;
  return Math.max(12, width - 2 * margin);
}

function codeTiles(spec: PlaqueSpec, centre: number): Tile[] {
  const side = codeSide(spec);
  const pitch = side / spec.matrix.length;
  return tilesOf(runsOf(spec.matrix), { left: -side / 2, top: centre + side / 2, pitch, gap: 0.015 * pitch });
}

function captionPitch({ width, showFrame }: PlaqueSpec, { w, h }: CaptionBitmap, band: number): number {
  const widest = showFrame ? width - 2 * Math.max(6.4, 0.12 * width) : width - 9;
  return Math.min(widest / w, (0.54 * band) / h);
}

/** The width of an upright stroke in pixels: most rows of a letter are made of those. */
function strokeOf({ runs }: CaptionBitmap): number {
  const lengths = runs.map(([, from, to]) => to - from).sort((a, b) => a - b);
  return lengths[Math.floor(lengths.length / 2)] ?? 1;
}

function captionTiles(spec: PlaqueSpec, caption: CaptionBitmap, band: number, edge: number): Tile[] {
  const { showFrame } = spec;
  const { w, h, runs } = caption;
  const pitch = captionPitch(spec, caption, band);
  const centre = edge + 0.56 * band + (showFrame ? 2.4 : 0.8);
  return tilesOf(runs, { left: (-w * pitch) / 2, top: centre + (h * pitch) / 2, pitch, gap: 0.02 * pitch });
}

/** Runs as rectangles that don't touch, not even at their corners: solids that share an edge aren't closed. */
function tilesOf(runs: readonly Run[], grid: { left: number; top: number; pitch: number; gap: number }): Tile[] {
  const { left, top, pitch, gap } = grid;
  return runs.flatMap(([row, from, to]): Tile[] => {
    const [x0, x1] = [left + from * pitch + gap / 2, left + to * pitch - gap / 2];
    const [y0, y1] = [top - (row + 1) * pitch + gap / 2, top - row * pitch - gap / 2];
    if (Math.min(x1 - x0, y1 - y0) <= FINEST) return [];
    return [
      [
        [x0, y0],
        [x1, y0],
        [x1, y1],
        [x0, y1],
      ],
    ];
  });
}
