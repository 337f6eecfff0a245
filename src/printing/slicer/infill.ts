import type { CrossSection } from "manifold-3d";
import { type Loop, scanLines } from "../mesh-slicing.ts";
import type { BedPath } from "../printing-interface.ts";
import { LINE_WIDTH, type SliceSettings } from "./slice-settings.ts";

/** Shorter lines would hardly be seen, and each takes a move to get there. */
const SHORTEST_LINE = 0.3;

/** Fills layers from the bottom up with parallel lines that cross those of the layer below. */
export function createInfill({ infillPct }: SliceSettings) {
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
