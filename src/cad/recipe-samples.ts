/** Short forms of recipes for tests and benchmarks. */
import type { CadResult, RecipeNode, SketchProfile, Vec2, Vec3 } from "../core/model/types.ts";

export const box = (...size: [number, number, number]): RecipeNode => ({ kind: "primitive", type: "box", size });

export const rod = (diameter: number, height: number): RecipeNode => ({
  kind: "primitive",
  type: "cylinder",
  size: [diameter, height, diameter],
});

export const placed = (source: RecipeNode, pos: Vec3, rot: Vec3 = [0, 0, 0]): RecipeNode => ({
  kind: "transform",
  source,
  pos,
  rot,
});

export const union = (left: RecipeNode, right: RecipeNode): RecipeNode => ({
  kind: "boolean",
  op: "union",
  left,
  right,
});
export const cut = (left: RecipeNode, right: RecipeNode): RecipeNode => ({ kind: "boolean", op: "cut", left, right });

/** A closed outline of straight sides whose corners are all rounded alike. */
export const outline = ([start, ...others]: readonly Vec2[], radius = 0): SketchProfile => ({
  start: start!,
  startR: radius,
  segs: others.map((p) => ({ t: "L", p, r: radius })),
});

export const rectangle = (width: number, depth: number): Vec2[] => [
  [-width / 2, -depth / 2],
  [width / 2, -depth / 2],
  [width / 2, depth / 2],
  [-width / 2, depth / 2],
];

/** A plate with a grid of holes, each cut by a step of its own. */
export function drilledPlate(holes: number): RecipeNode {
  const columns = Math.ceil(Math.sqrt(holes * 2));
  const rows = Math.ceil(holes / columns);
  const centres = Array.from({ length: holes }, (_, index): Vec3 => {
    const [column, row] = [index % columns, Math.floor(index / columns)];
    return [(column - (columns - 1) / 2) * 8, 0, (row - (rows - 1) / 2) * 8];
  });
  return centres.reduce((plate, centre) => cut(plate, placed(rod(4, 8), centre)), box(columns * 8, 5, rows * 8));
}

/** The planar face that looks along a direction. */
export function faceTowards({ faces }: CadResult, direction: Vec3) {
  const found = faces.find(({ normal }) => normal?.every((value, axis) => Math.abs(value - direction[axis]!) < 1e-9));
  if (!found?.normal) throw new Error(`No face looks towards ${direction}`);
  const { center, normal, middle = center } = found;
  return { center, normal, middle };
}
