/** Where letters stand on a solid: they are drawn on a finished face, so what is done to the sides of the part leaves them. */
import { add, dot, scaled, subtract, turned } from "../../core/geometry/vectors.ts";
import type { RecipeNode, Vec2, Vec3 } from "../../core/model/types.ts";
import { faceBasis } from "../recipe-frames.ts";

/** The box around the letters of one text. */
export interface Lettering {
  readonly origin: Vec3;
  /** Along the text, up the letters, and out of the face. */
  readonly axes: readonly [Vec3, Vec3, Vec3];
  /** From where to where it reaches along each of them. */
  readonly reach: readonly [Vec2, Vec2, Vec2];
}

export function letteringOf(node: RecipeNode): Lettering[] {
  if (node.kind === "boolean") return [...letteringOf(node.left), ...letteringOf(node.right)];
  if (!("source" in node)) return [];
  const earlier = letteringOf(node.source);
  if (node.kind === "transform") {
    return earlier.map(({ origin, axes, reach }) => {
      const [along, up, out] = axes.map((axis) => turned(axis, node.rot)) as [Vec3, Vec3, Vec3];
      return { origin: add(turned(origin, node.rot), node.pos), axes: [along, up, out], reach };
    });
  }
  if (node.kind !== "feature" || node.profile !== "text") return earlier;
  const { center, normal } = node.face;
  const { u, v } = faceBasis(normal);
  const points = node.loops.flat();
  const ends = (axis: 0 | 1): Vec2 => {
    const places = points.map((point) => point[axis]);
    return [Math.min(...places), Math.max(...places)];
  };
  const origin = add(center, add(scaled(u, node.u), scaled(v, node.v)));
  const height: Vec2 = node.mode === "cut" ? [-node.height, 0] : [0, node.height];
  return [...earlier, { origin, axes: [u, v, normal], reach: [ends(0), ends(1), height] }];
}

/** Whether a flat wall with this middle and this normal is the side of a letter. */
export const isOfLetters = ({ origin, axes, reach }: Lettering, middle: Vec3, normal: Vec3): boolean =>
  Math.abs(dot(normal, axes[2])) < 1e-6 &&
  axes.every((axis, index) => {
    const [from, to] = reach[index]!;
    const at = dot(subtract(middle, origin), axis);
    return at > from - SLACK && at < to + SLACK;
  });

const SLACK = 1e-4;
