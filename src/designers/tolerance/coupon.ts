/** The clearance test as one file for the printer: a plate with holes that grow looser, and a plate with pegs. */
import type { Manifold, ManifoldToplevel } from "manifold-3d";
import type { TextOutline } from "../../cad/cad-interface.ts";
import { type SolidShop, trianglesOf, withSolids } from "../../core/geometry/solids.ts";
import { spread } from "../../core/geometry/surface.ts";
import type { Vec3 } from "../../core/model/types.ts";

/** Lengths are in millimetres. */
export interface CouponRequest {
  /** Of the pegs. */
  readonly diameter: number;
  /** Of a peg above its plate. */
  readonly height: number;
  readonly holes: readonly { readonly clearance: number; readonly label: TextOutline }[];
}

export interface Coupon {
  /** Nine numbers for each triangle; Z points up. */
  readonly positions: Float32Array<ArrayBuffer>;
  readonly triangles: number;
  readonly size: Vec3;
}

const HOLE_PLATE = 4;
const PEG_PLATE = 3;
const BETWEEN_PLATES = 6;
const ENGRAVED = 0.6;
const SEGMENTS = 48;

export function buildCoupon(lib: ManifoldToplevel, { diameter, height, holes }: CouponRequest): Coupon {
  return withSolids(lib, (shop) => {
    const { keep } = shop;
    const pitch = diameter + 2 * Math.max(...holes.map(({ clearance }) => clearance)) + 7;
    const width = holes.length * pitch + 4;
    const columns = holes.map((hole, i) => ({ ...hole, x: 2 + pitch * (i + 0.5) }));
    const rod = (radius: number, length: number, at: Vec3) =>
      keep(keep(lib.Manifold.cylinder(length, radius, radius, SEGMENTS)).translate(at));

    const depth = diameter + 20;
    const cuts = columns.flatMap(({ clearance, label, x }) => [
      rod(diameter / 2 + clearance, HOLE_PLATE + 2, [x, depth - diameter / 2 - 5, -1]),
      engraving(shop, label, x),
    ]);
    const holePlate = keep(lib.Manifold.difference([keep(lib.Manifold.cube([width, depth, HOLE_PLATE])), ...cuts]));

    const pegDepth = diameter + 10;
    const front = -BETWEEN_PLATES - pegDepth;
    const plate = keep(keep(lib.Manifold.cube([width, pegDepth, PEG_PLATE])).translate([0, front, 0]));
    const pegs = columns.map(({ x }) => rod(diameter / 2, height + PEG_PLATE, [x, front + pegDepth / 2, 0]));

    const coupon = keep(lib.Manifold.union([holePlate, plate, ...pegs]));
    const { position, index } = trianglesOf(coupon);
    const { min, max } = coupon.boundingBox();
    return {
      positions: spread(position, index),
      triangles: index.length / 3,
      size: [max[0] - min[0], max[1] - min[1], max[2] - min[2]],
    };
  });
}

/** The text cut into the top of the plate, near its front edge. */
function engraving({ lib, keep }: SolidShop, { loops, height }: TextOutline, x: number): Manifold {
  const outline = loops.map((loop) => loop.map(([u, v]): [number, number] => [u, v]));
  const text = keep(keep(new lib.CrossSection(outline, "EvenOdd")).extrude(1));
  return keep(text.translate([x, 3 + height / 2, HOLE_PLATE - ENGRAVED]));
}
