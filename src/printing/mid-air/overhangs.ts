/** Where a model reaches out too far over nothing: what counts for a print without supports, not how much of it hangs. */
import type { CrossSection, ManifoldToplevel } from "manifold-3d";
import { createKeeper } from "../layer-skins.ts";
import { type buildMesh, type Loop, polyArea, sliceMesh } from "../mesh-slicing.ts";

type Mesh = ReturnType<typeof buildMesh>;

/** In mm: so far apart lie the heights that are looked at. */
const STEP = 0.6;
/** Tangent of 50° from upright: what leans no further is carried by what lies below it. */
const SLOPE = Math.tan((50 * Math.PI) / 180);
/** In mm: a free end that reaches no further hardly droops, and a line that is held at both ends hardly sags. */
const FREE_END = 4;
const BRIDGE = 30;
/** In mm²: around a larger hole whose edge touches nothing that is held, lines would have to go round in the air. */
const HOLE = 50;
/** In mm²: what is smaller takes no harm. */
const SPECK = 2;
/** In mm: outlines are looked at no closer. */
const DETAIL = 0.05;
/** Bridges are looked for along these directions, too, by lines that lie so many mm apart. */
const DIRECTIONS = Array.from({ length: 8 }, (_, i) => (i * Math.PI) / 8);
const SPACING = 1;

/** The height above the bed of the lowest place that droops without supports. The meshes hold one another. */
export function firstOverhang(
  { CrossSection: Region }: ManifoldToplevel,
  meshes: readonly Mesh[],
  bed: number,
): number | undefined {
  const heightOf = (layer: number) => (layer + 0.25) * STEP;
  const regionOf = (loops: Loop[]) => new Region(loops.length ? loops : [[]], "NonZero");
  let last: { layer: number; held: CrossSection } | undefined;

  for (const layer of hangingLayers(meshes, (height) => Math.floor((height - bed) / STEP - 0.25) + 1)) {
    // What hangs so low sags down to the bed, which carries it.
    if (layer < 2) continue;
    const { keep, release } = createKeeper();
    const regionAt = (at: number) => {
      const loops = meshes.flatMap((mesh) => sliceMesh(mesh, bed + heightOf(at)));
      return keep(keep(regionOf(loops)).simplify(DETAIL));
    };
    const reached = (from: CrossSection, by: number) => keep(from.offset(by, "Round", 2, 24));
    try {
      const below = last ? keep(last.held) : undefined;
      const under = below && last?.layer === layer - 1 ? below : regionAt(layer - 1);
      last = undefined;
      const region = regionAt(layer);
      const held = keep(keep(region.intersect(reached(under, STEP * SLOPE))).simplify(DETAIL));
      const isInAir = (hole: Loop) =>
        polyArea(hole) < -HOLE &&
        keep(reached(keep(regionOf([hole.toReversed()])), FREE_END).intersect(held)).isEmpty();
      let far = keep(region.subtract(reached(under, FREE_END)));
      const isFar = far.area() > SPECK;
      if (isFar) {
        // Sides that meet right above are as good as joined: so close round holes and vaults.
        const outlines = keep(region.add(regionAt(layer + 1))).toPolygons();
        if (outlines.some(isInAir)) return heightOf(layer);
        for (const angle of [...longestSides(far.toPolygons()), ...DIRECTIONS]) {
          far = keep(far.subtract(keep(regionOf(bridges(outlines, held.toPolygons(), angle)))));
          if (far.area() <= SPECK) break;
        }
        if (far.area() > SPECK) return heightOf(layer);
      }
      last = { layer, held: (isFar ? region : held).translate(0, 0) };
    } finally {
      release();
    }
  }
  last?.held.delete();
  return undefined;
}

/** Those right above faces that lean too far, from the bottom up. */
function hangingLayers(meshes: readonly Mesh[], layerAbove: (height: number) => number): number[] {
  const found = new Set<number>();
  for (const { vertices, corners, lowest, highest } of meshes) {
    for (let face = 0; face < lowest.length; face++) {
      const [a, b, c] = [corners[face * 3]! * 3, corners[face * 3 + 1]! * 3, corners[face * 3 + 2]! * 3];
      const side = (to: number, axis: number) => vertices[to + axis]! - vertices[a + axis]!;
      const down = side(b, 0) * side(c, 2) - side(b, 2) * side(c, 0);
      const across = Math.hypot(
        side(b, 1) * side(c, 2) - side(b, 2) * side(c, 1),
        side(b, 0) * side(c, 1) - side(b, 1) * side(c, 0),
      );
      if (down <= SLOPE * across) continue;
      const top = layerAbove(highest[face]!);
      for (let layer = layerAbove(lowest[face]!); layer <= top; layer++) found.add(layer);
    }
  }
  return [...found].sort((a, b) => a - b);
}

/** The directions of the longest sides: bridges mostly run along their own sides. */
const longestSides = (outlines: readonly Loop[]): number[] =>
  outlines
    .flatMap((loop) => loop.map(([x, y], i) => [x - loop.at(i - 1)![0], y - loop.at(i - 1)![1]] as const))
    .sort((a, b) => Math.hypot(...b) - Math.hypot(...a))
    .slice(0, 6)
    .map(([x, y]) => Math.atan2(y, x));

/** Strips of the outlines along lines in one direction that run over nothing, and are held at both ends. */
function bridges(outlines: readonly Loop[], held: readonly Loop[], angle: number): Loop[] {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const lines = new Map<number, { at: number; isHeld: boolean }[]>();
  function cross(loops: readonly Loop[], isHeld: boolean): void {
    for (const loop of loops) {
      const turned = loop.map(([x, y]): Loop[number] => [x * cos + y * sin, (y * cos - x * sin) / SPACING]);
      let [x1, y1] = turned.at(-1)!;
      for (const [x2, y2] of turned) {
        const end = Math.ceil(Math.max(y1, y2));
        for (let line = Math.ceil(Math.min(y1, y2)); line < end; line++) {
          const crossing = { at: x1 + ((line - y1) / (y2 - y1)) * (x2 - x1), isHeld };
          const found = lines.get(line);
          if (found) found.push(crossing);
          else lines.set(line, [crossing]);
        }
        [x1, y1] = [x2, y2];
      }
    }
  }
  cross(outlines, false);
  cross(held, true);
  const strips: Loop[] = [];
  for (const [line, crossings] of lines) {
    crossings.sort((a, b) => a.at - b.at);
    for (const [i, to] of crossings.entries()) {
      const from = crossings[i - 1];
      // Where no outline lies between them there is material all the way.
      if (!from?.isHeld || !to.isHeld || to.at - from.at > BRIDGE) continue;
      const [low, high] = [(line - 1) * SPACING, (line + 1) * SPACING];
      const corners: Loop = [
        [from.at, low],
        [to.at, low],
        [to.at, high],
        [from.at, high],
      ];
      strips.push(corners.map(([x, y]) => [x * cos - y * sin, x * sin + y * cos]));
    }
  }
  return strips;
}
