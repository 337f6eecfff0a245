/** What makes a plaque stand on a desk. Lengths are in millimetres, angles in degrees from the desk. */
import type { Manifold } from "manifold-3d";
import type { SolidShop } from "../../core/geometry/solids.ts";
import type { Vec2 } from "../../core/model/types.ts";
import { beveledPlateZ, type Plaque, roundedRect2D } from "./plaque.ts";

/** The lowest point of the slot. */
const SLOT_FLOOR = 2.8;
/** What stands on each side of the notch. */
const NOTCH_POST = 4;
/** Shares of the foot's height. */
const NOTCH_MIDDLE = 0.82;
const NOTCH_HEIGHT = 0.48;

const footHeight = (width: number) => Math.max(10.5, Math.min(16, 0.2 * width));
const radians = (angle: number) => (angle * Math.PI) / 180;

/** A foot with a slanted slot for the plate. Its front is lower in the middle, so that the caption can be read. */
export function buildSplitStandFoot(shop: SolidShop, plaque: Plaque, angle: number): { foot: Manifold; depth: number } {
  const { lib, keep } = shop;
  const { width, thickness, radius } = plaque;
  const depth = Math.max(28, Math.min(54, 0.56 * width));
  const height = footHeight(width);
  const corner = Math.max(3, Math.min(radius + 1.5, 0.32 * depth));
  const bottom = keep(roundedRect2D(shop, width + 6, depth, corner).extrude(2.2));
  const top = keep(roundedRect2D(shop, width + 2, depth - 5.5, Math.max(1.5, corner - 2)).extrude(0.2));
  const body = keep(lib.Manifold.hull([bottom, keep(top.translate([0, -1, height - 0.2]))]));

  const slotLength = height - SLOT_FLOOR + 8;
  const slot = keep(lib.Manifold.cube([width + 0.6, thickness + 0.56, slotLength], true));
  const leaning = keep(slot.rotate([angle - 90, 0, 0]));
  const notch = keep(lib.Manifold.cube([width - 2 * NOTCH_POST, 0.5 * depth, NOTCH_HEIGHT * height], true));
  const foot = lib.Manifold.difference([
    body,
    keep(leaning.translate([0, -0.14 * depth, SLOT_FLOOR + slotLength / 2])),
    keep(notch.translate([0, -0.38 * depth, NOTCH_MIDDLE * height])),
  ]);
  return { foot: keep(foot), depth };
}

/** The part of a plate that is pushed into the slot, seen from the middle of its lower edge. Nothing raised fits there. */
export function coveredByFoot(width: number, angle: number): Vec2[] {
  const height = footHeight(width);
  const alongPlate = (level: number) => (level - SLOT_FLOOR) / Math.sin(radians(angle)) + 0.5;
  const posts = alongPlate(height);
  const notch = alongPlate((NOTCH_MIDDLE - NOTCH_HEIGHT / 2) * height);
  const [side, inner] = [width / 2 + 1, width / 2 - NOTCH_POST];
  return [
    [-side, -1],
    [side, -1],
    [side, posts],
    [inner, posts],
    [inner, notch],
    [-inner, notch],
    [-inner, posts],
    [-side, posts],
  ];
}

/** The plate and a foot behind it in one piece; the accent stands as the plate does. */
export function buildOnePieceStand(
  shop: SolidShop,
  plaque: Plaque,
  angle: number,
): { body: Manifold; accent: Manifold } {
  const { lib, keep } = shop;
  const { width, plateH, thickness, radius } = plaque;
  const tilt = Math.min(82, Math.max(55, angle));
  const standing = (solid: Manifold) =>
    keep(keep(keep(solid.translate([0, plateH / 2, 0])).rotate([tilt, 0, 0])).translate([0, 0, 0.2]));

  const footT = Math.max(thickness + 0.8, 3.2);
  const depth = Math.max(24, 0.46 * plateH);
  const foot = keep(beveledPlateZ(shop, width, depth, radius, footT).translate([0, depth / 2, 0]));
  const bendRadius = 0.65 * footT;
  const bendLength = Math.max(10, width - 1.1 * radius);
  const rod = keep(lib.Manifold.cylinder(bendLength, bendRadius, bendRadius, 24, true));
  const bend = keep(keep(rod.rotate([0, 90, 0])).translate([0, 0.9 * bendRadius, bendRadius]));
  const solid = keep(lib.Manifold.union([standing(plaque.base), foot, bend, ...gussets(shop, plaque, depth, tilt)]));

  const below = keep(lib.Manifold.cube([width + 40, depth + plateH + 40, 20], true));
  const cuts = [keep(below.translate([0, depth / 2, -10]))];
  const holeRadius = Math.min(0.14 * width, 0.22 * depth, 10);
  if (holeRadius >= 4.5) {
    const hole = keep(lib.Manifold.cylinder(footT + 4, holeRadius, holeRadius, 32, true));
    cuts.push(keep(hole.translate([0, 0.58 * depth, footT / 2])));
  }
  return { body: keep(lib.Manifold.difference([solid, ...cuts])), accent: standing(plaque.accent) };
}

/** Two triangles between the foot and the back of the plate. */
function gussets({ lib, keep }: SolidShop, plaque: Plaque, depth: number, tilt: number): Manifold[] {
  const { width, plateH, radius } = plaque;
  const height = Math.min(0.32 * plateH, 22);
  const top: [number, number] = [height * Math.cos(radians(tilt)), height * Math.sin(radians(tilt))];
  const triangle = keep(new lib.CrossSection([[[0, 0], [Math.min(0.72 * depth, 26), 0], top]]));
  const upright = keep(keep(triangle.extrude(2.6, 0, 0, [1, 1], true)).rotate([90, 0, 90]));
  const side = width / 2 - 0.75 * radius - 1.3;
  return [-side, side].map((x) => keep(upright.translate([x, 0, 1.2])));
}
