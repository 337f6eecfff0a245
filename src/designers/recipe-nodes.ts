/** The words in which the templates write their recipes. Every solid is named by its size and the place of its centre. */
import type { PresetParams, RecipeNode, Vec3 } from "../core/model/types.ts";

/** Turned about its own centre, in degrees, then moved there. */
export const placed = (source: RecipeNode, pos: Vec3, rot: Vec3 = [0, 0, 0]): RecipeNode => ({
  kind: "transform",
  source,
  pos,
  rot,
});

export const block = (size: Vec3, center: Vec3, rot?: Vec3): RecipeNode =>
  placed({ kind: "primitive", type: "box", size }, center, rot);

/** Stands along Y, `size` being its diameters along X and Z and its height between them. */
export const cylinder = (size: Vec3, center: Vec3, rot?: Vec3): RecipeNode =>
  placed({ kind: "primitive", type: "cylinder", size }, center, rot);

export const cone = (size: Vec3, center: Vec3, rot?: Vec3): RecipeNode =>
  placed({ kind: "primitive", type: "cone", size }, center, rot);

export const preset = (shape: string, params: PresetParams, size: Vec3, center: Vec3, rot?: Vec3): RecipeNode =>
  placed({ kind: "preset", shape, size, params }, center, rot);

/** Upright at −X, it runs down towards +X. */
export const wedge = (size: Vec3, center: Vec3, rot?: Vec3): RecipeNode => preset("wedge", {}, size, center, rot);

/** A standing regular prism, `diameter` wide from corner to corner; a polygon stretched to a square isn't regular. */
export function prism(sides: number, diameter: number, height: number, center: Vec3): RecipeNode {
  // Its corners look along Z.
  const width = sides % 4 ? diameter * Math.cos(Math.PI / sides) : diameter;
  return preset("polygon", { sides }, [width, height, diameter], center);
}

export const join = (first: RecipeNode, ...others: readonly RecipeNode[]): RecipeNode =>
  others.reduce((left, right): RecipeNode => ({ kind: "boolean", op: "union", left, right }), first);

export const cut = (base: RecipeNode, ...tools: readonly RecipeNode[]): RecipeNode =>
  tools.reduce((left, right): RecipeNode => ({ kind: "boolean", op: "cut", left, right }), base);
