/** For tests: parts of recipes as solids, to be measured and put together. */
import openLibrary from "manifold-3d";
import { expect } from "vitest";
import { rounded } from "../core/model/numbers.ts";
import type { RecipeNode } from "../core/model/types.ts";
import type { DesignPart, RecipePart } from "../designers/design-template.ts";
import { previewMesh } from "./mesh-csg.ts";

export const library = await openLibrary();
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

const volumeOf = (root: RecipeNode) => previewMesh(library, root).volume;

/** How much of two solids lies in the same place (mm³). */
export const overlap = (left: RecipeNode, right: RecipeNode): number =>
  volumeOf(left) + volumeOf(right) - volumeOf({ kind: "boolean", op: "union", left, right });
