/** What is printed in each layer: walls, solid areas by their kind, and the area left for sparse infill. */
import type { CrossSection, ManifoldToplevel } from "manifold-3d";
import type { Loop } from "../mesh-slicing.ts";
import type { EstimateProfile, PrintedFeature } from "../printing-interface.ts";
import { createOutline, type Outline, shrunk } from "./outlines.ts";

export interface Layer {
  readonly index: number;
  readonly isFirst: boolean;
  /** The loops of each wall, from the outside in. */
  readonly walls: readonly (readonly Loop[])[];
  readonly solid: readonly SolidArea[];
  readonly sparse: readonly Loop[];
}

interface SolidArea {
  readonly feature: PrintedFeature;
  readonly loops: readonly Loop[];
}

/** A layer as its neighbours see it. */
interface Slice {
  readonly outline: Outline;
  /** By their count: what the inner areas of this layer and the next ones have in common. */
  readonly common: Map<number, CrossSection>;
  /** There once the layer itself has been worked out. */
  sparse?: CrossSection;
  /** Remembers a region until the slice is released. */
  keep(region: CrossSection): CrossSection;
  release(): void;
}

/** In mm²: nothing is printed into less. */
export const NO_AREA = 0.01;

export interface Cuts {
  at(index: number): Loop[];
  isSameAsBelow(index: number): boolean;
}

export interface Layers {
  /** Layers are asked for from the bottom up: only the slices around the current one are kept. */
  at(index: number): Layer;
  release(): void;
}

export function createLayers(
  Region: ManifoldToplevel["CrossSection"],
  profile: EstimateProfile,
  count: number,
  cuts: Cuts,
): Layers {
  const slices = new Map<number, Slice>();
  const { bottomLayers, topLayers } = profile;

  function slice(index: number): Slice {
    let found = slices.get(index);
    if (!found) {
      found = newSlice(outlineOf(index));
      slices.set(index, found);
    }
    return found;
  }

  function outlineOf(index: number): Outline {
    // The first layer has lines of its own.
    const below = index > 1 ? slices.get(index - 1)?.outline : undefined;
    return below && cuts.isSameAsBelow(index) ? below : createOutline(Region, profile, index === 0, cuts.at(index));
  }

  /** Halves that overlap are shared with the layers above: half as many steps as one layer after the other. */
  function common(from: number, layers: number): CrossSection {
    const first = slice(from);
    if (layers === 1) return first.outline.inner;
    let found = first.common.get(layers);
    if (!found) {
      const half = Math.ceil(layers / 2);
      const [lower, upper] = [common(from, half), common(from + layers - half, half)];
      found = lower === upper ? lower : first.keep(lower.intersect(upper));
      first.common.set(layers, found);
    }
    return found;
  }

  /** Solid is what lies near a bottom or a top: what the layers around don't cover altogether. */
  function solidRegion(index: number): CrossSection | undefined {
    const { outline, keep } = slice(index);
    const { inner } = outline;
    const lowest = index - bottomLayers;
    if (lowest < 0) return inner;
    let solid = inner;
    if (index + topLayers < count) {
      const covered = common(lowest, bottomLayers + 1 + topLayers);
      if (covered === inner) return undefined;
      solid = keep(inner.subtract(covered));
    }
    if (!(profile.solidOpen > 0)) return solid;
    // A thin strip is worth solid lines only where it can be seen.
    return keep(opened(solid, profile.solidOpen, keep).add(exposed(solid, index)));
  }

  /** The part of a region that the next layer doesn't cover. */
  const exposed = (region: CrossSection, index: number): CrossSection =>
    index + 1 < count ? slice(index).keep(region.subtract(slice(index + 1).outline.region)) : region;

  function solidAreas(index: number, solid: CrossSection): SolidArea[] {
    if (index === 0) return areas({ "Bottom surface": solid });
    const { keep } = slice(index);
    const below = slice(index - 1);
    const top = exposed(solid, index);
    const covered = keep(solid.subtract(top));
    const bridge = keep(covered.subtract(below.outline.anchor()));
    const held = keep(covered.subtract(bridge));
    const internalBridge = opened(keep(held.intersect(below.sparse!)), profile.ibridgeOpen, keep);
    return areas({
      "Top surface": top,
      Bridge: bridge,
      "Internal Bridge": internalBridge,
      "Internal solid infill": keep(held.subtract(internalBridge)),
    });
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
      const { walls, inner, innerLoops } = current.outline;
      const isFirst = index === 0;
      const solid = solidRegion(index);
      if (!solid || solid.isEmpty()) {
        current.sparse = inner;
        return { index, isFirst, walls, solid: [], sparse: innerLoops() };
      }
      current.sparse = current.keep(inner.subtract(solid));
      return { index, isFirst, walls, solid: solidAreas(index, solid), sparse: current.sparse.toPolygons() };
    },
    release: () => releaseBelow(Infinity),
  };
}

const areas = (regions: Partial<Record<PrintedFeature, CrossSection>>): SolidArea[] =>
  Object.entries(regions)
    .filter(([, region]) => region.area() >= NO_AREA)
    .map(([feature, region]) => ({ feature: feature as PrintedFeature, loops: region.toPolygons() }));

function newSlice(outline: Outline): Slice {
  const kept: CrossSection[] = [];
  outline.users++;
  return {
    outline,
    common: new Map(),
    keep(region) {
      kept.push(region);
      return region;
    },
    release() {
      for (const region of kept) region.delete();
      outline.release();
    },
  };
}

/** Without what is narrower than twice the radius. */
function opened(region: CrossSection, radius: number, keep: Slice["keep"]): CrossSection {
  return radius > 0 ? keep(shrunk(keep(shrunk(region, radius)), -radius)) : region;
}
