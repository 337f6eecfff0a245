/** Holes for screws whose heads sink in, and the ears by which a part is screwed down. */
import type { RecipeNode, Vec3 } from "../../core/model/types.ts";
import { block, cut, join, wedge } from "../recipe-nodes.ts";
import { cylY, cylZ, SIDES } from "./solids.ts";

/** Of the recess that takes a head in a lying plate. */
export const headDiameter = (screw: number): number => Math.min(1.82 * screw, screw + 3.4);

interface Head {
  /** The head lies in the upper (1) or the lower face (−1). */
  readonly face?: 1 | -1;
  /** How far beyond the face everything makes way for the head. */
  readonly room?: number;
}

/** Through a lying plate; the place is the middle of the head in the plate's face. */
export function cutCountersunkY(
  root: RecipeNode,
  screw: number,
  plate: number,
  [x, y, z]: Vec3,
  { face = 1, room = 1.2 }: Head = {},
): RecipeNode {
  const drilled = cut(root, cylY(screw, plate + 4, [x, y - (face * plate) / 2, z]));
  const depth = Math.min(1.8, 0.45 * plate);
  if (depth < 0.7) return drilled;
  return cut(drilled, cylY(headDiameter(screw), depth + room, [x, y + (face * (room - depth)) / 2, z]));
}

/** Through a standing plate, with the head in its front face. */
export function cutCountersunkZ(root: RecipeNode, screw: number, plate: number, [x, y, z]: Vec3): RecipeNode {
  const drilled = cut(root, cylZ(screw, plate + 4, [x, y, z - plate / 2]));
  const head = Math.min(1.8 * screw, screw + 3.2);
  const depth = Math.min(1.6, 0.42 * plate);
  if (depth < 0.7) return drilled;
  return cut(drilled, cylZ(head, depth + 1.2, [x, y, z - depth / 2 + 0.6]));
}

interface Ear {
  /** Where the wall of the body stands that carries it. */
  readonly wall: number;
  /** How far it reaches from there. */
  readonly reach: number;
  readonly height: number;
  readonly depth: number;
  readonly screw: number;
  /** Stands on the ear against the wall. */
  readonly rib?: { readonly width: number; readonly height: number };
}

/** A flat ear with a round end on the left (−1) or right (1) of a body. */
function addRoundedEarX(root: RecipeNode, ear: Ear, side: -1 | 1): RecipeNode {
  const { wall, reach, height, depth, screw, rib } = ear;
  const length = Math.max(reach - depth / 2 + 1.2, 2);
  const x = side * (wall + reach - depth / 2);
  const whole = join(
    root,
    block([length, height, depth], [side * (wall + length / 2 - 0.8), height / 2, 0]),
    cylY(depth, height, [x, height / 2, 0]),
  );
  if (!rib) return cutCountersunkY(whole, screw, height, [x, height, 0]);
  const ribCenter = [side * (wall + rib.width / 2 - 0.5), height + rib.height / 2 - 0.3, 0] as const;
  const ribbed = join(whole, wedge([rib.width, rib.height, 2.8], ribCenter, [0, side > 0 ? 0 : 180, 0]));
  return cutCountersunkY(ribbed, screw, height, [x, height, 0], { room: rib.height });
}

export const addEars = (root: RecipeNode, ear: Ear): RecipeNode =>
  SIDES.reduce((body, side) => addRoundedEarX(body, ear, side), root);
