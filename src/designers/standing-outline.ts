/** Bodies that stand upright on an outline: a circle, a regular polygon, or a square with rounded corners. */
import type { RecipeNode } from "../core/model/types.ts";
import { block, cone, cut, cylinder, join, placed, preset, prism } from "./recipe-nodes.ts";

export interface Outline {
  readonly shape: "round" | "hex" | "oct" | "square";
  /** The diameter, from corner to corner, or the side of the square. */
  readonly size: number;
  /** Radius of a square's corners. */
  readonly corner?: number;
}

const SIDES = { hex: 6, oct: 8 } as const;

const cornerOf = ({ size, corner = 0.16 * size }: Outline): number => corner;

/** As far from this outline everywhere, so that a wall between the two is as thick at its corners as between them. */
export function widened(outline: Outline, by: number): Outline {
  const { shape, size } = outline;
  if (shape === "round") return { shape, size: size + 2 * by };
  if (shape === "square") return { shape, size: size + 2 * by, corner: Math.max(0.5, cornerOf(outline) + by) };
  return { shape, size: size + (2 * by) / Math.cos(Math.PI / SIDES[shape]) };
}

export function standing(outline: Outline, bottom: number, top: number): RecipeNode {
  const { shape, size } = outline;
  const height = top - bottom;
  const middle = (bottom + top) / 2;
  if (shape === "round") return cylinder([size, height, size], [0, middle, 0]);
  if (shape !== "square") return prism(SIDES[shape], size, height, [0, middle, 0]);
  // The preset is rounded at its ends, too: it is made longer and cut off.
  const radius = cornerOf(outline);
  const end = radius + 1;
  const whole = preset("rounded", { radius }, [size, height + 2 * radius, size], [0, middle, 0]);
  const off = (y: number) => block([2 * size, end, 2 * size], [0, y, 0]);
  return cut(whole, off(top + end / 2), off(bottom - end / 2));
}

/** The same body, but below `ledge` it draws in by `depth` on a slope of 45°: a printer needs no support for it. */
export function corbelled(outline: Outline, ledge: number, depth: number, top: number): RecipeNode {
  const { shape, size } = outline;
  if (shape === "round") {
    const tip = cone([size, size / 2, size], [0, ledge - size / 4, 0], [180, 0, 0]);
    const below = block([2 * size, size, 2 * size], [0, ledge - depth - size / 2, 0]);
    return join(standing(outline, ledge, top), cut(tip, below));
  }
  // A slope for each side; round corners get some of their own.
  const count = shape === "square" ? 16 : SIDES[shape];
  const slopes = Array.from({ length: count }, (_, i) => {
    const turn = (i + (shape === "oct" ? 0.5 : 0)) / count;
    const tool = block(
      [size, size, 2 * size],
      [reach(outline, turn) + size / Math.SQRT2 / 2, ledge - size / Math.SQRT2 / 2, 0],
      [0, 0, 45],
    );
    return placed(tool, [0, 0, 0], [0, 360 * turn, 0]);
  });
  return cut(standing(outline, ledge - depth, top), ...slopes);
}

/** How far the outline reaches in a direction, given as a share of the whole turn from +X. */
function reach(outline: Outline, turn: number): number {
  const { shape, size } = outline;
  if (shape !== "square") return (size / 2) * Math.cos(Math.PI / SIDES[shape as "hex" | "oct"]);
  const corner = cornerOf(outline);
  const angle = 2 * Math.PI * turn;
  return (size / 2 - corner) * (Math.abs(Math.cos(angle)) + Math.abs(Math.sin(angle))) + corner;
}
