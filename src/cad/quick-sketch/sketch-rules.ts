/** What the quick sketch and the hole dialog work out from what was drawn and typed. */
import { rounded } from "../../core/model/numbers.ts";
import type { Body } from "../../core/model/types.ts";
import type { HoleSection } from "../../editor/tools-interface.ts";
import type { DrawnShape } from "../drawn-shape.ts";

/** Height of the view from above as a share of its width. */
export const VIEW_SHAPE = 0.6;

/** The width that the view needs to show the shape with room around it. */
export function spanOfSketch({ center: [x, z], width, depth }: DrawnShape): number {
  return Math.max(200, 2.4 * (Math.abs(x) + width / 2), (2.4 * (Math.abs(z) + depth / 2)) / VIEW_SHAPE);
}

export const spanOfBody = ({ size: [width, , depth] }: Body): number =>
  Math.max(40, 1.4 * width, (1.4 * depth) / VIEW_SHAPE);

/** A third of the part, and at most the width of a usual screw. */
export const firstDiameter = ({ size: [width, , depth] }: Body): number =>
  Math.max(1, Math.min(8, Math.min(width, depth) / 3));

/** What is wrong with a hole that ends inside the material, or an empty text. */
export function depthError(depth: number, section: HoleSection | undefined): string {
  if (!section) return "Umísti střed otvoru na materiál.";
  if (depth >= 0.001 && depth < section.thickness) return "";
  return `Hloubka musí být alespoň 0,001 mm a menší než tloušťka v tomto místě (${rounded(section.thickness, 3)} mm).`;
}
