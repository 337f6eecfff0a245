/** How a recipe names the faces and edges of an earlier step: by where they lie, because their numbers change. */
import { anglesOf } from "../core/geometry/euler.ts";
import { add, cross, dot, length, scaled, subtract, turned, unit } from "../core/geometry/vectors.ts";
import { perAxis } from "../core/model/axes.ts";
import type {
  Body,
  EdgeReference,
  FaceReference,
  FeatureNode,
  RecipeNode,
  ToolMemory,
  Vec3,
} from "../core/model/types.ts";

/** Millimetres within which a stored point, length or centre still means the same edge or face. */
const SAME_PLACE = 1e-4;

export const isNear = (a: Vec3, b: Vec3): boolean => length(subtract(a, b)) < SAME_PLACE;

/** The two directions of a face's own plane. Stored sketches lie along them, so the same normal must always give the same two. */
export function faceBasis(normal: Vec3): { u: Vec3; v: Vec3 } {
  const reference: Vec3 = Math.abs(normal[0]) < 0.9 ? [1, 0, 0] : [0, 0, 1];
  const u = unit(add(reference, scaled(normal, -dot(reference, normal))));
  return { u, v: cross(normal, u) };
}

/** How far the middle of a face's outline lies from its centre of mass, along the face's two directions. */
export function middleOffset({ center, normal, middle = center }: FaceReference): { u: number; v: number } {
  const { u, v } = faceBasis(normal);
  const from = subtract(middle, center);
  return { u: dot(from, u), v: dot(from, v) };
}

/** The step without what it remembers of the place of its tool: that may be another one now. */
export function forgetful<Step extends ToolMemory>({ opens: _, spans: _spans, home: _home, ...step }: Step): Step {
  return step as unknown as Step;
}

/** Three directions at right angles, which needn't be those of the world. Right-handed. */
export type Frame = readonly [Vec3, Vec3, Vec3];

export const within = (frame: Frame, place: Vec3): Vec3 => perAxis((axis) => dot(place, frame[axis]));
export const outOf = (frame: Frame, [a, b, c]: Vec3): Vec3 =>
  add(add(scaled(frame[0], a), scaled(frame[1], b)), scaled(frame[2], c));

/**
 * A face as a person sees it who stands before it: where it has its right, its top and its front. Of the four ways to look
 * along the sides of the part, the upright one is meant, however the part is turned. Who looks at its top or underside has
 * the far side of the one, or the near side of the other, at the top.
 */
export function seenFace(normal: Vec3, { rot }: Pick<Body, "rot">): Frame {
  const level = cross([0, 1, 0], normal);
  const across = length(level) < 1e-6 ? ([1, 0, 0] as const) : unit(level);
  const along = cross(normal, across);
  const above: Vec3 = [0, 1, -0.01 * turned(normal, rot)[1]];
  const height = (side: Vec3) => dot(turned(side, rot), above);
  const sides = [along, across, scaled(along, -1), scaled(across, -1)];
  const up = sides.reduce((best, side) => (height(side) > height(best) + 1e-6 ? side : best));
  return [cross(up, normal), up, normal];
}

/** On such faces, up is less for a stored sketch, and to the right as well. */
export const measuresDown = ({ normal }: FaceReference): boolean => faceBasis(normal).v[1] < -0.5;

/**
 * What `draw` makes of a part and one of its faces, with offsets that run to the right and up as one looks at the face. Where
 * `faceBasis` leads the opposite way, they are stored so. Where it leads elsewhere, the part is turned for it until the face
 * looks to the front, or to the back if it looks down, and is turned back then: that takes two more of the steps that may be
 * nested. Between sketches on opposite sides these turns cancel out.
 */
export function drawnAsSeen(
  part: RecipeNode,
  face: Required<FaceReference>,
  seen: Frame,
  draw: (part: RecipeNode, face: Required<FaceReference>) => FeatureNode,
): RecipeNode {
  const upwards = dot(faceBasis(face.normal).v, seen[1]);
  if (upwards > 1 - 1e-9 && !measuresDown(face)) return draw(part, face);
  if (upwards < 1e-9 - 1 && measuresDown(face)) return upsideDown(draw(part, face));
  const isBehind = face.normal[1] < 0;
  const frame: Frame = isBehind ? [scaled(seen[0], -1), seen[1], scaled(seen[2], -1)] : seen;
  const turn = (place: Vec3) => within(frame, place);
  const there = { center: turn(face.center), normal: turn(face.normal), middle: turn(face.middle) };
  const step = draw(turnedBy(part, turn), there);
  return turnedBy(isBehind ? upsideDown(step) : step, (place) => outOf(frame, place));
}

/** The same sketch after half a turn about the middle of its face. */
function upsideDown(step: FeatureNode): FeatureNode {
  const { u, v } = middleOffset(step.face);
  const there = { ...step, u: 2 * u - step.u, v: 2 * v - step.v };
  if (there.profile !== "text") return there;
  return { ...there, loops: there.loops.map((loop) => loop.map(([x, y]) => [0 - x, 0 - y] as const)) };
}

const turnedBy = (source: RecipeNode, turn: (place: Vec3) => Vec3): RecipeNode => ({
  kind: "transform",
  source,
  pos: [0, 0, 0],
  rot: anglesOf(turn),
});

/** An edge may be stored in either direction. */
export function sameEdge(a: EdgeReference, b: EdgeReference): boolean {
  return (
    a.type === b.type &&
    Math.abs(a.length - b.length) < SAME_PLACE &&
    isNear(a.mid, b.mid) &&
    ((isNear(a.start, b.start) && isNear(a.end, b.end)) || (isNear(a.start, b.end) && isNear(a.end, b.start)))
  );
}

/**
 * The same solid with one move where several followed one another; a move that leads nowhere goes. Only along the part's
 * own history: the tool of a join keeps its moves, since expressions may be bound to them.
 */
export function mergedMoves(node: RecipeNode): RecipeNode {
  if (node.kind === "boolean") return { ...node, left: mergedMoves(node.left) };
  if (!("source" in node)) return node;
  const source = mergedMoves(node.source);
  if (node.kind !== "transform") return { ...node, source };
  const { pos, rot } = source.kind === "transform" ? together(node, source) : node;
  const inner = source.kind === "transform" ? source.source : source;
  return [...pos, ...rot].some((part) => Math.abs(part) > 1e-9)
    ? { kind: "transform", source: inner, pos, rot }
    : inner;
}

/** The solid before it was moved anywhere: what stays the same of a part that is carried about. */
export const unmoved = (node: RecipeNode): RecipeNode => (node.kind === "transform" ? unmoved(node.source) : node);

type Move = Pick<Body, "pos" | "rot">;

function together(outer: Move, inner: Move): Move {
  const pos = add(turned(inner.pos, outer.rot), outer.pos);
  // Only moves that turn anything pay with the rounding of new angles.
  if (outer.rot.every((angle) => !angle)) return { pos, rot: inner.rot };
  if (inner.rot.every((angle) => !angle)) return { pos, rot: outer.rot };
  return { pos, rot: anglesOf((point) => turned(turned(point, inner.rot), outer.rot)) };
}
