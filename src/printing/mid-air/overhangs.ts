/** Where a model reaches out too far over nothing: what counts for a print without supports, not how much of it hangs. */
import type { CrossSection, ManifoldToplevel } from "manifold-3d";
import { nextSide } from "../../core/geometry/distinct-rows.ts";
import { createKeeper, regionOf } from "../layer-skins.ts";
import { type IndexedMesh, type Loop, leanOf, polyArea, sliceMesh } from "../mesh-slicing.ts";
import type { Overhangs } from "../printing-interface.ts";

/** In mm: so far apart lie the heights that are looked at. */
const STEP = 0.6;
/** Tangent of 50° from upright: what leans no further is carried by what lies below it. */
const SLOPE = Math.tan((50 * Math.PI) / 180);
/** In mm: a free end that reaches no further hardly droops, and a line that is held at both ends hardly sags. */
const FREE_END = 4;
const BRIDGE = 30;
/** In mm: shorter lines hold others, too. Between four legs only the edges of a slab reach from leg to leg. */
const CROSSED = 20;
/** In mm²: around a larger hole whose edge touches nothing that is held, lines would have to go round in the air. */
const HOLE = 50;
/** In mm²: what is smaller takes no harm. */
const SPECK = 2;
/** In mm: outlines are looked at no closer. */
const DETAIL = 0.05;
/** In mm: a thinner shelf isn't printed. Its underside is a face that is hardly higher at one end than at the other. */
const [SHEET, FLAT] = [0.05, 0.001];
/** Bridges are looked for along these directions, too. */
const DIRECTIONS = Array.from({ length: 8 }, (_, i) => (i * Math.PI) / 8);

/** The meshes hold one another; `bed` is the height of the bed. */
export function overhangsOf(
  { CrossSection: Region }: ManifoldToplevel,
  meshes: readonly IndexedMesh[],
  bed: number,
): Overhangs {
  const heightOf = (layer: number) => (layer + 0.25) * STEP;
  let found: Overhangs = "none";
  /** What the last layer offers to the next one. */
  let last: { layer: number; held: readonly Loop[] } | undefined;

  const hanging = hangingLayers(meshes, (height) => Math.floor((height - bed) / STEP - 0.25) + 1);

  for (const layer of [...hanging.keys()].sort((a, b) => a - b)) {
    // What hangs so low sags down to the bed, which carries it.
    if (layer < 2) continue;
    const { keep, release } = createKeeper();
    const regionAt = (at: number) => {
      const heights = [bed + heightOf(at), ...(hanging.get(at) ?? [])];
      const loops = heights.flatMap((height) => meshes.flatMap((mesh) => sliceMesh(mesh, height)));
      return keep(keep(regionOf(Region, loops)).simplify(DETAIL));
    };
    const reached = (from: CrossSection, by: number) => keep(from.offset(by, "Round", 2, 24));
    try {
      const under = last?.layer === layer - 1 ? keep(regionOf(Region, last.held)) : regionAt(layer - 1);
      const region = regionAt(layer);
      const carried = keep(keep(region.intersect(reached(under, STEP * SLOPE))).simplify(DETAIL));
      const held = carried.toPolygons();
      last = { layer, held };
      if (region.area() - carried.area() > SPECK) found = "small";
      let far = keep(region.subtract(reached(under, FREE_END)));
      if (far.area() <= SPECK) continue;

      // Sides that meet right above are as good as joined: so close round holes and vaults.
      const outlines = keep(region.add(regionAt(layer + 1))).toPolygons();
      const isInAir = (hole: Loop) =>
        polyArea(hole) < -HOLE &&
        keep(reached(keep(regionOf(Region, [hole.toReversed()])), FREE_END).intersect(carried)).isEmpty();
      if (outlines.some(isInAir)) return heightOf(layer);
      const angles = [...longestSides(far.toPolygons()), ...DIRECTIONS];
      function bridge(ends: readonly Loop[], longest: number): boolean {
        return angles.some((angle) => {
          far = keep(far.subtract(keep(regionOf(Region, bridges(outlines, ends, angle, longest)))));
          return far.area() <= SPECK;
        });
      }
      if (!bridge(held, BRIDGE)) {
        let firm = carried;
        for (const angle of angles) {
          firm = keep(firm.add(keep(regionOf(Region, bridges(outlines, held, angle, CROSSED)))));
        }
        if (!bridge(keep(firm.intersect(region)).toPolygons(), CROSSED)) return heightOf(layer);
      }
      last = { layer, held: region.toPolygons() };
    } finally {
      release();
    }
  }
  return found;
}

/** Those right above what leans too far, each with the heights at which a thin shelf may lie within it. */
function hangingLayers(meshes: readonly IndexedMesh[], layerAbove: (height: number) => number) {
  const found = new Map<number, Set<number>>();
  for (const [lowest, highest] of meshes.flatMap(hangingPlaces)) {
    const top = layerAbove(highest);
    for (let layer = layerAbove(lowest); layer <= top; layer++) if (!found.has(layer)) found.set(layer, new Set());
    if (highest - lowest < FLAT) found.get(top)!.add(highest + SHEET);
  }
  return found;
}

/** From where to where such faces reach, and flat edges without a neighbour: the face that is missing there may hang. */
function hangingPlaces(mesh: IndexedMesh): [lowest: number, highest: number][] {
  const { vertices, corners, edges, edgeCount, lowest, highest } = mesh;
  const neighbours = new Uint32Array(edgeCount);
  for (let side = 0; side < edges.length; side++) neighbours[edges[side]!]!++;
  const places: [number, number][] = [];
  for (const [face, low] of lowest.entries()) if (leanOf(mesh, face) < -SLOPE) places.push([low, highest[face]!]);
  for (let side = 0; side < edges.length; side++) {
    if (neighbours[edges[side]!]! > 1) continue;
    const [from, to] = [corners[side]! * 3, corners[nextSide(side)]! * 3];
    const [start, end] = [vertices[from + 1]!, vertices[to + 1]!];
    const across = Math.hypot(vertices[to]! - vertices[from]!, vertices[to + 2]! - vertices[from + 2]!);
    if (across > SLOPE * Math.abs(end - start)) places.push([Math.min(start, end), Math.max(start, end)]);
  }
  return places;
}

/** The directions of the longest sides: bridges mostly run along their own sides. */
const longestSides = (outlines: readonly Loop[]): number[] =>
  outlines
    .flatMap((loop) => loop.map(([x, y], i) => [x - loop.at(i - 1)![0], y - loop.at(i - 1)![1]] as const))
    .sort((a, b) => Math.hypot(...b) - Math.hypot(...a))
    .slice(0, 6)
    .map(([x, y]) => Math.atan2(y, x));

/** Strips of the outlines along lines in one direction, 1 mm apart, that run over nothing and are held at both ends. */
function bridges(outlines: readonly Loop[], held: readonly Loop[], angle: number, longest: number): Loop[] {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const crossings: { line: number; at: number; isHeld: boolean }[] = [];
  function cross(loop: Loop, isHeld: boolean): void {
    const turned = loop.map(([x, y]): Loop[number] => [x * cos + y * sin, y * cos - x * sin]);
    let [x1, y1] = turned.at(-1)!;
    for (const [x2, y2] of turned) {
      for (let line = Math.ceil(Math.min(y1, y2)); line < Math.max(y1, y2); line++) {
        crossings.push({ line, at: x1 + ((line - y1) / (y2 - y1)) * (x2 - x1), isHeld });
      }
      [x1, y1] = [x2, y2];
    }
  }
  for (const loop of outlines) cross(loop, false);
  for (const loop of held) cross(loop, true);
  crossings.sort((a, b) => a.line - b.line || a.at - b.at);
  return crossings.flatMap((to, i) => {
    const from = crossings[i - 1];
    // Where no outline lies between them there is material all the way.
    if (!from?.isHeld || !to.isHeld || from.line !== to.line || to.at - from.at > longest) return [];
    const corners: Loop = [
      [from.at, to.line - 1],
      [to.at, to.line - 1],
      [to.at, to.line + 1],
      [from.at, to.line + 1],
    ];
    return [corners.map(([x, y]): Loop[number] => [x * cos - y * sin, x * sin + y * cos])];
  });
}
