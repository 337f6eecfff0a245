/** What is printed in each layer: walls, solid areas by their kind, and the area left for sparse infill. */
import type { CrossSection, ManifoldToplevel } from "manifold-3d";
import { createSkins, opened, type SkinLayer } from "../layer-skins.ts";
import { type Loop, NO_AREA } from "../mesh-slicing.ts";
import type { EstimateProfile, PrintedFeature } from "../printing-interface.ts";
import { createOutline, type Outline } from "./outlines.ts";

export interface Layer {
  readonly index: number;
  readonly isFirst: boolean;
  /** The loops of each wall, from the outside in. */
  readonly walls: readonly (readonly Loop[])[];
  /** What they take up, in mm². */
  readonly wallArea: number;
  readonly solid: readonly SolidArea[];
  readonly sparse: readonly Loop[];
}

export interface SolidArea {
  readonly feature: PrintedFeature;
  readonly loops: readonly Loop[];
}

interface Cuts {
  at(index: number): Loop[];
  isSameAsBelow(index: number): boolean;
}

interface Layers {
  /** Layers are asked for from the bottom up. */
  at(index: number): Layer;
  release(): void;
}

export function createLayers(
  Region: ManifoldToplevel["CrossSection"],
  profile: EstimateProfile,
  count: number,
  cuts: Cuts,
): Layers {
  const skins = createSkins<Outline>({ ...profile, count }, (index, below) =>
    // The first layer has lines of its own.
    below && index > 1 && cuts.isSameAsBelow(index)
      ? below
      : createOutline(Region, profile, index === 0, cuts.at(index)),
  );
  let below: SkinLayer<Outline> | undefined;

  function solidAreas({ exposed, keep }: SkinLayer<Outline>, solid: CrossSection): SolidArea[] {
    if (!below) return areas({ "Bottom surface": solid });
    const top = exposed(solid);
    const covered = keep(solid.subtract(top));
    const bridge = keep(covered.subtract(below.outline.anchor()));
    const held = keep(covered.subtract(bridge));
    const internalBridge = opened(keep(held.intersect(below.sparse)), profile.ibridgeOpen, keep);
    return areas({
      "Top surface": top,
      Bridge: bridge,
      "Internal Bridge": internalBridge,
      "Internal solid infill": keep(held.subtract(internalBridge)),
    });
  }

  return {
    at(index) {
      const layer = skins.at(index);
      const { outline, sparse } = layer;
      const solid = layer.solid ? solidAreas(layer, layer.solid) : [];
      below = layer;
      const left = sparse === outline.inner ? outline.innerLoops() : sparse.toPolygons();
      const { walls, wallArea } = outline;
      return { index, isFirst: index === 0, walls, wallArea, solid, sparse: left };
    },
    release: skins.release,
  };
}

const areas = (regions: Partial<Record<PrintedFeature, CrossSection>>): SolidArea[] =>
  Object.entries(regions)
    .filter(([, region]) => region.area() >= NO_AREA)
    .map(([feature, region]) => ({ feature: feature as PrintedFeature, loops: region.toPolygons() }));
