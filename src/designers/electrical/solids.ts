/** The words of the electrical templates beside those of `recipe-nodes.ts`: solids named by their diameter and their length. */
import type { RecipeNode, Vec3 } from "../../core/model/types.ts";
import { cylinder, preset, prism } from "../recipe-nodes.ts";

/** A cylinder along the axis that its name ends with. */
type Rod = (diameter: number, length: number, center: Vec3) => RecipeNode;

export const cylX: Rod = (diameter, length, center) => cylinder([diameter, length, diameter], center, [0, 0, 90]);
export const cylY: Rod = (diameter, length, center) => cylinder([diameter, length, diameter], center);
export const cylZ: Rod = (diameter, length, center) => cylinder([diameter, length, diameter], center, [90, 0, 0]);

/** Regular, and `diameter` wide from corner to corner. */
export const hexY: Rod = (diameter, length, center) => prism(6, diameter, length, center);

/** Between opposite flats, as spanners and nuts are measured. */
export const acrossCorners = (flats: number): number => flats / Math.cos(Math.PI / 6);

export const tubeY = (diameter: number, wall: number, height: number, center: Vec3): RecipeNode =>
  preset("tube", { wall: Math.max(0.2, Math.min(wall, 0.45 * diameter)) }, [diameter, height, diameter], center);

/** A block with rounded edges. */
export const rbox = (size: Vec3, radius: number, center: Vec3): RecipeNode =>
  preset("rounded", { radius: Math.max(0.25, Math.min(radius, 0.42 * Math.min(...size))) }, size, center);

/** Left and right, or back and front. */
export const SIDES = [-1, 1] as const;

/** The places of four solids around the middle. */
export const corners = (x: number, z: number): readonly (readonly [x: number, z: number])[] =>
  SIDES.flatMap((side) => SIDES.map((end) => [side * x, end * z] as const));

/** A whole number of clamps, pins or openings within the bounds. */
export const wholeCount = (count: number, least: number, most: number, usual: number): number =>
  Math.min(most, Math.max(least, Math.round(Number.isNaN(count) ? usual : count)));
