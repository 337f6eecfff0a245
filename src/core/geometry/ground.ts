/** What carries an underside: another body on which it lies, or into which it reaches. */
import Flatbush from "flatbush";
import { AXES } from "../model/axes.ts";
import { rangeOf } from "./surface.ts";

type Range = readonly [least: number, most: number];

/** A part seen from above, by what stands on it: others, or bodies of its own. */
export interface Ground {
  /** Nine numbers for each triangle, whose surface faces outwards. */
  readonly corners: ArrayLike<number>;
  /** How far it goes along each axis. */
  readonly extent: readonly [Range, Range, Range];
  /** Whether its material lies around this point, or right below it. Y is up. */
  carries(x: number, y: number, z: number): boolean;
  /** Whether it carries the middle of its own triangle that begins at `i` itself, or one of the others does. */
  isCarried(i: number, others: readonly Ground[]): boolean;
}

/** In mm: what hangs so little above another part comes to lie on it. */
const ON_PART = 0.3;
/** So far below an underside its own surface no longer counts. */
const BELOW = 1e-3;

export function groundOf(corners: ArrayLike<number>): Ground {
  let found: Flatbush | undefined;
  /** Which of its triangles the part carries itself: that lasts for as long as it stays where it is. */
  const own = new Map<number, boolean>();

  /** Only made where something hangs above the part. */
  function tree(): Flatbush {
    const made = new Flatbush(corners.length / 9);
    for (let i = 0; i < corners.length; i += 9) {
      const [ax, az, bx, bz] = [corners[i]!, corners[i + 2]!, corners[i + 3]!, corners[i + 5]!];
      const [cx, cz] = [corners[i + 6]!, corners[i + 8]!];
      made.add(Math.min(ax, bx, cx), Math.min(az, bz, cz), Math.max(ax, bx, cx), Math.max(az, bz, cz));
    }
    made.finish();
    return made;
  }

  const extent = [rangeOf(corners, 0), rangeOf(corners, 1), rangeOf(corners, 2)] as const;
  const [[lowX, highX], [lowY, highY], [lowZ, highZ]] = extent;

  const ground: Ground = {
    corners,
    extent,
    carries(x, y, z) {
      if (x < lowX || x > highX || z < lowZ || z > highZ || y < lowY || y > highY + ON_PART) return false;
      found ??= tree();
      let [height, facing] = [-Infinity, 0];
      found.search(x, z, x, z, (triangle) => {
        const hit = heightAt(corners, 9 * triangle, x, z);
        if (hit && hit.y <= y && hit.y > height) [height, facing] = [hit.y, hit.facing];
        return false;
      });
      // Below a point within the material the next surface faces down.
      return facing < 0 || (facing > 0 && y - height <= ON_PART);
    },
    isCarried(i, others) {
      const middle = (axis: number) => (corners[i + axis]! + corners[i + 3 + axis]! + corners[i + 6 + axis]!) / 3;
      const liesOn = ({ carries }: Ground) => carries(middle(0), middle(1) - BELOW, middle(2));
      if (others.some(liesOn)) return true;
      const isOwn = own.get(i) ?? liesOn(ground);
      own.set(i, isOwn);
      return isOwn;
    },
  };
  return ground;
}

/** The others on which something of this part may lie. Whatever happens to the rest leaves it as it is. */
export const groundsUnder = (part: Ground, grounds: readonly Ground[]): Ground[] =>
  grounds.filter((ground) => {
    const isInReach = AXES.every((axis) => {
      const [[low, high], [least, most]] = [part.extent[axis], ground.extent[axis]];
      return low <= most + ON_PART && least <= high;
    });
    return isInReach && ground !== part;
  });

/** Where the upright line through a point meets a triangle, and whether that faces up (1) or down (-1) there. */
export function heightAt(c: ArrayLike<number>, i: number, x: number, z: number) {
  const [ax, az] = [c[i]! - x, c[i + 2]! - z];
  const [bx, bz] = [c[i + 3]! - x, c[i + 5]! - z];
  const [cx, cz] = [c[i + 6]! - x, c[i + 8]! - z];
  const [a, b, d] = [bz * cx - bx * cz, cz * ax - cx * az, az * bx - ax * bz];
  const area = a + b + d;
  if (!area || Math.min(a * area, b * area, d * area) < 0) return undefined;
  return { y: (a * c[i + 1]! + b * c[i + 4]! + d * c[i + 7]!) / area, facing: Math.sign(area) };
}
