/** For tests: parts of recipes as solids, to be measured and put together. */
import openLibrary from "manifold-3d";
import { expect } from "vitest";
import { rounded } from "../core/model/numbers.ts";
import type { RecipeNode } from "../core/model/types.ts";
import type { DesignPart, RecipePart } from "../designers/design-template.ts";
import { previewMesh } from "./mesh-csg.ts";

const library = await openLibrary();
library.setup();

export const recipes = (parts: readonly DesignPart[]): RecipePart[] =>
  parts.map((part) => {
    if ("body" in part) throw new Error("not a recipe");
    return part;
  });

/** The name, size, place along X and volume of every part; all stand on the bed. */
export const measured = (parts: readonly DesignPart[]) =>
  recipes(parts).map(({ name, root, x }) => {
    const { size, origin, volume } = previewMesh(library, root, { normalizeResult: true });
    expect(origin[1] - size[1] / 2).toBeCloseTo(0);
    return [name, size.map((length) => rounded(length, 2)), rounded(origin[0] + x, 2), Math.round(volume)];
  });

export const heightOf = (root: RecipeNode): number => previewMesh(library, root).size[1];

const LAYER = 0.2;

/** The heights at which a printer would have to begin a piece of the part in mid-air. */
export function startsInAir(root: RecipeNode): number[] {
  const { vertices, triangles } = previewMesh(library, root).mesh;
  const mesh = new library.Mesh({ numProp: 3, vertProperties: vertices, triVerts: triangles });
  mesh.merge();
  const solid = new library.Manifold(mesh).rotate([90, 0, 0]);
  const { min, max } = solid.boundingBox();
  const found: number[] = [];
  let below = solid.slice(min[2] + LAYER / 2);
  for (let height = min[2] + 1.5 * LAYER; height < max[2]; height += LAYER) {
    const layer = solid.slice(height);
    const isLoose = layer.decompose().some((piece) => piece.area() > 0.1 && piece.intersect(below).area() < 0.01);
    if (isLoose) found.push(rounded(height, 1));
    below = layer;
  }
  return found;
}

const volumeOf = (root: RecipeNode) => previewMesh(library, root).volume;

/** How much of two solids lies in the same place (mm³). */
export const overlap = (left: RecipeNode, right: RecipeNode): number =>
  volumeOf(left) + volumeOf(right) - volumeOf({ kind: "boolean", op: "union", left, right });
