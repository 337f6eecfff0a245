/**
 * Simple recipes on closed triangle meshes, for previews and for the printer. They lie where the exact solids do, and
 * nothing is checked: only recipes that the app's own templates build may come here.
 */
import type { Manifold, ManifoldToplevel } from "manifold-3d";
import { type SolidShop, trianglesOf, withSolids } from "../core/geometry/solids.ts";
import { mapped } from "../core/model/axes.ts";
import { signedArea } from "../core/model/photo-outline.ts";
import { Refusal } from "../core/model/refusal.ts";
import type { Hole, PresetParams, RecipeNode, Vec2, Vec3 } from "../core/model/types.ts";
import type { AnalyzeOptions, CsgResult } from "./cad-interface.ts";
import { presetSides, type Side } from "./kernel/outline.ts";

export function previewMesh(lib: ManifoldToplevel, root: RecipeNode, options: AnalyzeOptions = {}): CsgResult {
  return withSolids(lib, (shop) => {
    const solid = evalNode(shop, root);
    const volume = solid.volume();
    if (!(volume >= 0.001 && volume < Infinity)) throw new Refusal("Operace nevytvořila platné těleso.");
    const { min, max } = solid.boundingBox();
    const eachAxis = (value: (axis: 0 | 1 | 2) => number): Vec3 => [value(0), value(1), value(2)];
    const origin = eachAxis((axis) => (options.normalizeResult ? (min[axis] + max[axis]) / 2 : 0));
    const placed = options.normalizeResult ? shop.keep(solid.translate(eachAxis((axis) => -origin[axis]))) : solid;
    const { position, index } = trianglesOf(placed);
    return {
      root,
      origin,
      size: eachAxis((axis) => max[axis] - min[axis]),
      volume,
      solidCount: 1,
      mesh: { vertices: position, triangles: index },
    };
  });
}

function evalNode(shop: SolidShop, node: RecipeNode): Manifold {
  if (node.kind === "primitive") {
    const { type, size, profile, holes } = node;
    return drilled(shop, primitive(shop, type, size, profile), holes, size[1]);
  }
  if (node.kind === "preset") return preset(shop, node.shape, node.size, node.params ?? {});
  if (node.kind === "transform") return transformed(shop, node);
  if (node.kind === "boolean" && node.op === "union") {
    return shop.keep(shop.lib.Manifold.union(unionParts(node).map((part) => evalNode(shop, part))));
  }
  if (node.kind === "boolean" && node.op === "cut") {
    return shop.keep(shop.lib.Manifold.difference(cutParts(node).map((part) => evalNode(shop, part))));
  }
  throw new Refusal(`UNSUPPORTED_NODE:${node.kind}`);
}

/** A chain of unions is one operation on all its parts, which takes a fraction of the time. */
function unionParts(node: RecipeNode): RecipeNode[] {
  const isUnion = node.kind === "boolean" && node.op === "union";
  return isUnion ? [...unionParts(node.left), ...unionParts(node.right)] : [node];
}

/** The base of a chain of cuts, followed by its tools in the order in which they were applied. */
function cutParts(node: RecipeNode): RecipeNode[] {
  const tools: RecipeNode[] = [];
  let base = node;
  while (base.kind === "boolean" && base.op === "cut") {
    tools.push(base.right);
    base = base.left;
  }
  return [base, ...tools.reverse()];
}

function transformed(shop: SolidShop, { source, pos, rot }: Extract<RecipeNode, { kind: "transform" }>): Manifold {
  const [x, y, z] = rot ?? [0, 0, 0];
  let solid = evalNode(shop, source);
  for (const turn of [[0, 0, z] as const, [0, y, 0] as const, [x, 0, 0] as const]) {
    if (turn.some((angle) => angle !== 0)) solid = shop.keep(solid.rotate(turn));
  }
  return pos?.some((move) => move !== 0) ? shop.keep(solid.translate(pos)) : solid;
}

/** How far the flat sides of round shapes may lie inside the true ones (mm): less than a printer can show. */
const DEVIATION = 0.05;

/** The sides of a circle; a quarter of them is whole, so that it is as wide as it should be. */
function sidesOf(diameter: number): number {
  const angle = Math.acos(1 - Math.min(1, DEVIATION / (diameter / 2)));
  return Math.max(24, 4 * Math.ceil(Math.PI / angle / 4));
}

/** The library's solids of revolution and extrusion stand along Z; parts stand along Y. */
const standing = ({ keep }: SolidShop, solid: Manifold): Manifold => keep(solid.rotate([-90, 0, 0]));

/** A round solid, 1 mm wide and deep, to be stretched. */
function unitRod(shop: SolidShop, height: number, topRadius: number, segments: number): Manifold {
  return standing(shop, shop.keep(shop.lib.Manifold.cylinder(height, 0.5, topRadius, segments, true)));
}

function primitive(shop: SolidShop, type: string, size: Vec3, profile: string | undefined): Manifold {
  const { lib, keep } = shop;
  const [width, height, depth] = size;
  if (type === "box" || (type === "extrusion" && profile === "rectangle")) return keep(lib.Manifold.cube(size, true));
  if (type === "sphere") return keep(keep(lib.Manifold.sphere(0.5, sidesOf(Math.max(...size)))).scale(size));
  return keep(
    unitRod(shop, height, type === "cone" ? 0.0005 : 0.5, sidesOf(Math.max(width, depth))).scale([width, 1, depth]),
  );
}

function drilled(shop: SolidShop, solid: Manifold, holes: readonly Hole[] | undefined, height: number): Manifold {
  if (!holes?.length) return solid;
  const { lib, keep } = shop;
  const tools = holes.map(({ x, z, diameter }) => {
    const drill = standing(
      shop,
      keep(lib.Manifold.cylinder(height + 2, diameter / 2, diameter / 2, sidesOf(diameter), true)),
    );
    return keep(drill.translate([x, 0, z]));
  });
  return keep(lib.Manifold.difference([solid, ...tools]));
}

function preset(shop: SolidShop, shape: string, size: Vec3, params: PresetParams): Manifold {
  const { lib, keep } = shop;
  const [width, height, depth] = size;
  if (shape === "rounded") return roundedBox(shop, size, params.radius || 2);
  if (shape === "wedge") {
    const [x, y] = [width / 2, height / 2];
    const triangle: Vec2[] = [
      [-x, -y],
      [x, -y],
      [-x, y],
    ];
    return extruded(shop, triangle, depth);
  }
  if (shape === "tube") {
    const wall = Math.max(0.1, params.wall || 2);
    const sides = sidesOf(Math.max(width, depth));
    const outer = keep(unitRod(shop, height, 0.5, sides).scale([width, 1, depth]));
    const inside: Vec3 = [Math.max(0.2, width - 2 * wall), 1, Math.max(0.2, depth - 2 * wall)];
    return keep(lib.Manifold.difference(outer, keep(unitRod(shop, height + 2, 0.5, sides).scale(inside))));
  }
  if (shape === "torus") {
    const tube = Math.max(1, params.tube || 4);
    const radius = Math.max(tube / 2 + 0.2, (width - tube) / 2);
    const section = keep(keep(lib.CrossSection.circle(tube / 2, sidesOf(tube))).translate([radius, 0]));
    return standing(shop, keep(section.revolve(sidesOf(width))));
  }
  const outline = presetSides(shape, size, params).flatMap(pointsOf);
  return standing(shop, extruded(shop, signedArea(outline) < 0 ? outline.reverse() : outline, height));
}

/** Centred along Z. A clockwise outline would give nothing. */
function extruded({ lib, keep }: SolidShop, outline: readonly Vec2[], height: number): Manifold {
  const section = keep(new lib.CrossSection([outline.map(([x, y]): [number, number] => [x, y])]));
  return keep(section.extrude(height, 0, 0, [1, 1], true));
}

function roundedBox({ lib, keep }: SolidShop, size: Vec3, wanted: number): Manifold {
  const radius = Math.max(0.15, Math.min(wanted, 0.48 * Math.min(...size)));
  const ball = keep(lib.Manifold.sphere(radius, sidesOf(2 * radius)));
  const [x, y, z] = mapped(size, (length) => Math.max(0.01, length / 2 - radius));
  const corners = [-x, x].flatMap((cx) =>
    [-y, y].flatMap((cy) => [-z, z].map((cz) => keep(ball.translate([cx, cy, cz])))),
  );
  return keep(lib.Manifold.hull(corners));
}

const CURVE_PIECES = 10;

/** The ends of its lines, and points along its curves. */
const pointsOf = (side: Side): Vec2[] =>
  side.kind === "curve"
    ? Array.from({ length: CURVE_PIECES }, (_, piece) => alongCurve(side, (piece + 1) / CURVE_PIECES))
    : [side.to];

function alongCurve({ from, controls: [a, b], to }: Extract<Side, { kind: "curve" }>, t: number): Vec2 {
  const at = (axis: 0 | 1) =>
    (1 - t) ** 3 * from[axis] + 3 * (1 - t) ** 2 * t * a[axis] + 3 * (1 - t) * t ** 2 * b[axis] + t ** 3 * to[axis];
  return [at(0), at(1)];
}
