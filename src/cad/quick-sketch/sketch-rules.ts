/** What the quick sketch and the hole dialog work out from what was drawn and typed. */
import { copiesShown } from "../../core/model/mods-schema.ts";
import { rounded } from "../../core/model/numbers.ts";
import { profileOf } from "../../core/model/through-holes.ts";
import type { Body } from "../../core/model/types.ts";
import type { HoleSection } from "../../editor/tools-interface.ts";
import { type DrawnShape, side } from "../drawn-shape.ts";

/** Height of the view from above as a share of its width. */
const VIEW_SHAPE = 0.6;

/** The width that the view needs to show the shape with room around it. A length that is refused isn't shown whole. */
export function spanOfSketch({ center: [x, z], width, depth }: DrawnShape): number {
  const half = (length: number) => side(length) / 2;
  return Math.max(200, 2.4 * (Math.abs(x) + half(width)), (2.4 * (Math.abs(z) + half(depth))) / VIEW_SHAPE);
}

/** Has room for all copies of a part that is drilled as it is shown; the others have the same holes in every copy. */
export function spanOfBody(body: Body): number {
  const [width, , depth] = body.size;
  const { dx = 0, dz = 0 } = body.mods?.array ?? {};
  const others = profileOf(body) ? 0 : 2 * (copiesShown(body) - 1);
  return Math.max(40, 1.4 * (width + others * Math.abs(dx)), (1.4 * (depth + others * Math.abs(dz))) / VIEW_SHAPE);
}

/** A third of the part, and at most the width of a usual screw. */
export const firstDiameter = ({ size: [width, , depth] }: Body): number =>
  Math.max(1, Math.min(8, Math.min(width, depth) / 3));

/** What is wrong with a hole that ends inside the material, or an empty text. */
export function depthError(depth: number, section: HoleSection | undefined): string {
  if (!section) return "Umísti střed otvoru na materiál.";
  if (depth >= 0.001 && depth < section.thickness) return "";
  return `Hloubka musí být alespoň 0,001 mm a menší než tloušťka v tomto místě (${rounded(section.thickness, 3)} mm).`;
}
