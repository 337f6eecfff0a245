/** What is printed in each layer: walls, solid areas by their kind, and the area left for sparse infill. */
import type { CrossSection, ManifoldToplevel } from "manifold-3d";
import type { Loop } from "../mesh-slicing.ts";
import type { EstimateProfile, PrintedFeature } from "../printing-interface.ts";

/** Its regions live until a later layer is asked for. */
export interface Layer {
  readonly index: number;
  readonly isFirst: boolean;
  /** The loops of each wall, from the outside in. */
  readonly walls: readonly (readonly Loop[])[];
  readonly solid: readonly SolidArea[];
  readonly sparse: CrossSection;
}

interface SolidArea {
  readonly feature: PrintedFeature;
  readonly region: CrossSection;
}

/** One layer's cut. Neighbouring layers look at it to find their solid areas. */
interface Slice {
  readonly outline: CrossSection;
  readonly walls: Loop[][];
  /** What the walls leave. */
  readonly inner: CrossSection;
  /** By their count: what the inner areas of this layer and the next ones have in common. */
  readonly common: Map<number, CrossSection>;
  /** There once the layer itself has been worked out. */
  sparse?: CrossSection;
  /** Remembers a region until the slice is released. */
  keep(region: CrossSection): CrossSection;
  release(): void;
}

/** How much of its width the infill overlaps the innermost wall. */
const OVERLAP = 0.15;
const MITER_LIMIT = 2;
const NO_AREA = 0.01;

export interface Layers {
  /** Layers are asked for from the bottom up: only the slices around the current one are kept. */
  at(index: number): Layer;
  release(): void;
}

export function createLayers(
  Region: ManifoldToplevel["CrossSection"],
  profile: EstimateProfile,
  count: number,
  cut: (index: number) => Loop[],
): Layers {
  const slices = new Map<number, Slice>();
  const { bottomLayers, topLayers } = profile;

  function slice(index: number): Slice {
    let found = slices.get(index);
    if (!found) {
      found = newSlice(Region, profile, index === 0, cut(index));
      slices.set(index, found);
    }
    return found;
  }

  /** Halves that overlap are shared with the layers above: half as many steps as one layer after the other. */
  function common(from: number, layers: number): CrossSection {
    const first = slice(from);
    if (layers === 1) return first.inner;
    let found = first.common.get(layers);
    if (!found) {
      const half = Math.ceil(layers / 2);
      found = first.keep(common(from, half).intersect(common(from + layers - half, half)));
      first.common.set(layers, found);
    }
    return found;
  }

  /** Solid is what lies near a bottom or a top: what the layers around don't cover altogether. */
  function solidRegion(index: number): CrossSection {
    const { inner, keep } = slice(index);
    const lowest = index - bottomLayers;
    if (lowest < 0) return inner;
    const isNearTop = index + topLayers >= count;
    const solid = isNearTop ? inner : keep(inner.subtract(common(lowest, bottomLayers + 1 + topLayers)));
    if (!(profile.solidOpen > 0)) return solid;
    // A thin strip is worth solid lines only where it can be seen.
    return keep(opened(solid, profile.solidOpen, keep).add(exposed(solid, index)));
  }

  /** The part of a region that the next layer doesn't cover. */
  const exposed = (region: CrossSection, index: number): CrossSection =>
    index + 1 < count ? slice(index).keep(region.subtract(slice(index + 1).outline)) : region;

  function solidAreas(index: number, solid: CrossSection): SolidArea[] {
    if (index === 0) return [{ feature: "Bottom surface", region: solid }];
    const { keep } = slice(index);
    const below = slice(index - 1);
    const top = exposed(solid, index);
    const covered = keep(solid.subtract(top));
    const anchor = keep(below.outline.offset(profile.bridgeAnchor, "Square"));
    const bridge = keep(covered.subtract(anchor));
    const held = keep(covered.subtract(bridge));
    const overSparse = keep(held.intersect(below.sparse!));
    const internalBridge = opened(overSparse, profile.ibridgeOpen, keep);
    return [
      { feature: "Top surface", region: top },
      { feature: "Bridge", region: bridge },
      { feature: "Internal Bridge", region: internalBridge },
      { feature: "Internal solid infill", region: keep(held.subtract(internalBridge)) },
    ];
  }

  function releaseBelow(index: number): void {
    for (const [each, old] of slices) {
      if (each >= index) continue;
      old.release();
      slices.delete(each);
    }
  }

  return {
    at(index) {
      releaseBelow(index - Math.max(1, bottomLayers));
      const current = slice(index);
      const solid = solidRegion(index);
      const sparse = current.keep(current.inner.subtract(solid));
      current.sparse = sparse;
      const areas = solidAreas(index, solid).filter(({ region }) => region.area() >= NO_AREA);
      return { index, isFirst: index === 0, walls: current.walls, solid: areas, sparse };
    },
    release: () => releaseBelow(Infinity),
  };
}

function newSlice(
  Region: ManifoldToplevel["CrossSection"],
  { lw, walls: wanted, fillRule, resolution }: EstimateProfile,
  isFirst: boolean,
  loops: Loop[],
): Slice {
  const kept: CrossSection[] = [];
  const keep = (region: CrossSection) => {
    kept.push(region);
    return region;
  };
  // The library refuses an empty list.
  const outline = keep(keep(new Region(loops.length ? loops : [[]], fillRule)).simplify(resolution));
  const outer = isFirst ? lw.first : lw.outer;
  const inner = isFirst ? lw.first : lw.inner;
  const walls: Loop[][] = [];
  let distance = outer / 2;
  while (walls.length < wanted) {
    const wall = keep(shrunk(outline, distance));
    if (wall.isEmpty()) break;
    distance += walls.length ? inner : (outer + inner) / 2;
    walls.push(wall.toPolygons());
  }
  const toInfill = distance - (wanted > 0 ? inner / 2 : 0) - OVERLAP * inner;
  return {
    outline,
    walls,
    inner: keep(shrunk(outline, toInfill)),
    common: new Map(),
    keep,
    release() {
      for (const region of kept) region.delete();
    },
  };
}

const shrunk = (region: CrossSection, by: number): CrossSection => region.offset(-by, "Miter", MITER_LIMIT);

/** Without what is narrower than twice the radius. */
function opened(region: CrossSection, radius: number, keep: Slice["keep"]): CrossSection {
  return radius > 0 ? keep(shrunk(keep(shrunk(region, radius)), -radius)) : region;
}
