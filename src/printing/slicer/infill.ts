import type { CrossSection } from "manifold-3d";
import { type Loop, scanLines } from "../mesh-slicing.ts";
import type { BedPath } from "../printing-interface.ts";
import type { SliceSettings } from "./slice-settings.ts";

/** Shorter lines would hardly be seen, and each takes a move to get there. */
const SHORTEST_LINE = 0.3;

/** Neighbouring lines, each running against the one before it: two points for each. */
export type Zigzag = BedPath;

/** Fills layers from the bottom up with parallel lines that cross those of the layer below. */
export function createInfill({ infillPct, lineWidth }: SliceSettings) {
  const sparseSpacing = infillPct > 0 ? Math.max(1, 100 / infillPct) * lineWidth : Infinity;
  /** What the last layers got, by their direction: upright parts are the same from layer to layer. */
  const last: { area: CrossSection; zigzags: readonly Zigzag[] }[] = [];

  return function fill(index: number, solid: CrossSection | undefined, sparse: CrossSection): readonly Zigzag[] {
    const known = last[index % 2];
    if (!solid && known?.area === sparse) return known.zigzags;
    const angle = (index % 2 ? -1 : 1) * (Math.PI / 4);
    const zigzags = [
      ...(solid ? parallelLines(solid.toPolygons(), lineWidth, angle) : []),
      ...parallelLines(sparse.toPolygons(), sparseSpacing, angle),
    ];
    if (!solid) last[index % 2] = { area: sparse, zigzags };
    return zigzags;
  };
}

function parallelLines(loops: readonly Loop[], spacing: number, angle: number): Zigzag[] {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const zigzags: number[][] = [];
  if (spacing === Infinity) return [];
  /** The pieces of a line, and the zigzags that they belong to. */
  let [row, rowBelow]: [Piece[], Piece[]] = [[], []];
  let height = Number.NaN;
  scanLines(loops, spacing, angle, (from, to, across) => {
    if (to - from < SHORTEST_LINE) return;
    if (across !== height) {
      rowBelow = across - height < 1.5 * spacing ? row : [];
      row = [];
      height = across;
    }
    const below = rowBelow.findIndex((piece) => piece.from < to && piece.to > from);
    const path = rowBelow.splice(below, below < 0 ? 0 : 1)[0]?.path ?? [];
    if (!path.length) zigzags.push(path);
    row.push({ from, to, path });
    for (const along of path.length % 8 ? [to, from] : [from, to]) {
      path.push(along * cos - across * sin, along * sin + across * cos);
    }
  });
  return zigzags.map((path) => Float32Array.from(path));
}

interface Piece {
  readonly from: number;
  readonly to: number;
  readonly path: number[];
}
