/** Which part of each layer is printed solid, because a bottom or a top of the model lies near it. */
import type { CrossSection, FillRule, ManifoldToplevel } from "manifold-3d";
import type { Loop } from "./mesh-slicing.ts";

/** Layers of the same outline share it while they follow one another: many parts are mostly upright. */
export interface SkinOutline {
  readonly region: CrossSection;
  /** What the walls leave. */
  readonly inner: CrossSection;
  release(): void;
}

/** Regions take room until they are deleted by hand. */
export function createKeeper() {
  const kept: CrossSection[] = [];
  return {
    keep(fresh: CrossSection): CrossSection {
      kept.push(fresh);
      return fresh;
    },
    release(): void {
      for (const region of kept) region.delete();
    },
  };
}

export interface SkinLayer<Outline> {
  readonly outline: Outline;
  /** Undefined when no bottom and no top is near. */
  readonly solid: CrossSection | undefined;
  /** What the solid part leaves. */
  readonly sparse: CrossSection;
  /** The part of a region that the next layer doesn't cover. */
  exposed(region: CrossSection): CrossSection;
  /** Remembers a region until the layer is released. */
  keep(region: CrossSection): CrossSection;
}

/** A layer as its neighbours see it. */
interface Slice<Outline> {
  readonly outline: Outline;
  /** By their count: what the inner areas of this layer and the next ones have in common. */
  readonly common: Map<number, CrossSection>;
  keep(region: CrossSection): CrossSection;
  release(): void;
}

interface SkinOptions {
  /** Layers of the whole model. */
  readonly count: number;
  /** Solid layers over a bottom surface, and under a top one. */
  readonly bottomLayers: number;
  readonly topLayers: number;
  /** Solid strips narrower than twice this are left out where nobody sees them. */
  readonly solidOpen: number;
}

interface LayerSkins<Outline> {
  /** Layers are asked for from the bottom up: only the slices around the current one are kept. */
  at(index: number): SkinLayer<Outline>;
  release(): void;
}

/** The library refuses an empty list. */
export const regionOf = (
  Region: ManifoldToplevel["CrossSection"],
  loops: readonly Loop[],
  fillRule: FillRule = "NonZero",
): CrossSection => new Region(loops.length ? [...loops] : [[]], fillRule);

const MITER_LIMIT = 2;

export const shrunk = (region: CrossSection, by: number): CrossSection => region.offset(-by, "Miter", MITER_LIMIT);

/** Without what is narrower than twice the radius. */
export function opened(region: CrossSection, radius: number, keep: (fresh: CrossSection) => CrossSection) {
  return radius > 0 ? keep(shrunk(keep(shrunk(region, radius)), -radius)) : region;
}

/** `outlineOf` also gets the outline of the layer below, which it may give again. */
export function createSkins<Outline extends SkinOutline>(
  { count, bottomLayers, topLayers, solidOpen }: SkinOptions,
  outlineOf: (index: number, below: Outline | undefined) => Outline,
): LayerSkins<Outline> {
  const slices = new Map<number, Slice<Outline>>();

  function slice(index: number): Slice<Outline> {
    let found = slices.get(index);
    if (!found) {
      found = { outline: outlineOf(index, slices.get(index - 1)?.outline), common: new Map(), ...createKeeper() };
      slices.set(index, found);
    }
    return found;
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

  /** What the layers around don't cover altogether. */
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
    if (!(solidOpen > 0)) return solid;
    // A thin strip is worth solid lines only where it can be seen.
    return keep(opened(solid, solidOpen, keep).add(exposed(solid, index)));
  }

  const exposed = (region: CrossSection, index: number): CrossSection =>
    index + 1 < count ? slice(index).keep(region.subtract(slice(index + 1).outline.region)) : region;

  function releaseBelow(index: number): void {
    for (const [each, { outline, release }] of slices) {
      if (each >= index) continue;
      release();
      slices.delete(each);
      if (![...slices.values()].some((other) => other.outline === outline)) outline.release();
    }
  }

  return {
    at(index) {
      releaseBelow(index - Math.max(1, bottomLayers));
      const { outline, keep } = slice(index);
      const region = solidRegion(index);
      const solid = region?.isEmpty() ? undefined : region;
      const sparse = solid ? keep(outline.inner.subtract(solid)) : outline.inner;
      return { outline, solid, sparse, exposed: (part) => exposed(part, index), keep };
    },
    release: () => releaseBelow(Infinity),
  };
}
