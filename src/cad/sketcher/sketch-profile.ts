/** How a drawn outline becomes an exact part: its arcs, the profile that the kernel follows, and what speaks against it. */
import { validRecipe } from "../../core/model/cad-schema.ts";
import { isWithin } from "../../core/model/checks.ts";
import { rounded } from "../../core/model/numbers.ts";
import { cross, signedArea } from "../../core/model/photo-outline.ts";
import type { RecipeNode, SketchProfile, SketchSegment, Vec2 } from "../../core/model/types.ts";
import { circleOf, sweep } from "../kernel/outline.ts";
import { type Sketch, sideCount, sideEnds } from "./sketch-edits.ts";

/** What becomes of the outline. An empty field is NaN. */
export interface SketchUse {
  readonly mode: "extrude" | "revolve";
  readonly height: number;
  /** Percent by which the top is smaller than the bottom. */
  readonly taper: number;
  readonly angle: number;
}

/** The middle of an arc over the line from a to b; a positive bulge lies to the right of that direction. */
export function arcMid([ax, az]: Vec2, [bx, bz]: Vec2, bulge: number): Vec2 {
  const [dx, dz] = [bx - ax, bz - az];
  const length = Math.hypot(dx, dz) || 1;
  return [(ax + bx) / 2 - (dz / length) * bulge, (az + bz) / 2 + (dx / length) * bulge];
}

/** Points along the circle from a through m to b; just the two ends when the three lie on one line. */
export function arcPoints(a: Vec2, b: Vec2, m: Vec2, steps = 24): Vec2[] {
  const round = circleOf({ kind: "arc", from: a, through: m, to: b });
  if (!round) return [a, b];
  const { centre, radius } = round;
  const start = Math.atan2(a[1] - centre[1], a[0] - centre[0]);
  const whole = (round.left ? 1 : -1) * sweep(round, a, b);
  return Array.from({ length: steps + 1 }, (_, i) => {
    const angle = start + (whole * i) / steps;
    if (i === 0) return a;
    return i === steps ? b : [centre[0] + radius * Math.cos(angle), centre[1] + radius * Math.sin(angle)];
  });
}

/** The sides as one line of points, with arcs in short pieces: for drawing and checking, never for the kernel. */
export function outline(sketch: Sketch): Vec2[] {
  const line = sketch.points.slice(0, 1);
  for (let i = 0; i < sideCount(sketch); i++) {
    const [a, b] = sideEnds(sketch, i);
    const bulge = sketch.bulges[i];
    line.push(...(bulge ? arcPoints(a, b, arcMid(a, b, bulge)).slice(1) : [b]));
  }
  return line;
}

/** The kernel closes the outline by itself, so the last side is written only when it is an arc. */
function buildProfile(
  points: readonly Vec2[],
  bulges: readonly number[],
  radii: readonly number[],
  { revolve = false } = {},
): SketchProfile {
  // A part that turns stands upright, while the drawing's second coordinate leads down.
  const placed = ([x, z]: Vec2): Vec2 => (revolve ? [x, 0 - z] : [x, z]);
  const segs: SketchSegment[] = [];
  points.forEach((start, k) => {
    const end = points[(k + 1) % points.length]!;
    const bulge = bulges[k];
    const radius = radii[k + 1];
    if (k === points.length - 1 && !bulge) return;
    segs.push({
      ...(bulge ? { t: "A", m: placed(arcMid(start, end, bulge)) } : { t: "L" }),
      p: placed(end),
      ...(radius && radius > 0 && { r: radius }),
    });
  });
  const [first, startR] = [points[0]!, radii[0]];
  return { start: placed(first), ...(startR && startR > 0 && { startR }), segs };
}

export function recipe({ points, bulges, radii }: Sketch, { mode, height, taper, angle }: SketchUse): RecipeNode {
  if (mode === "revolve") {
    return { kind: "revolve", profile: buildProfile(points, bulges, radii, { revolve: true }), angle };
  }
  return {
    kind: "sketch",
    profile: buildProfile(points, bulges, radii),
    height,
    ...(taper > 0 && { taper: taper / 100 }),
  };
}

/** The first reason why a closed outline can't become a part, or an empty text. */
export function problem(sketch: Sketch, use: SketchUse): string {
  if (sketch.points.length < 3) return "Tvar potřebuje aspoň 3 body.";
  if (use.mode === "revolve") {
    if (reachesOverAxis(sketch)) return "U rotace musí celý obrys ležet vpravo od osy (nebo na ní).";
    if (!isWithin(use.angle, 1, 360)) return "Úhel otočení musí být 1 až 360°.";
  } else if (!isWithin(use.height, 0.1, 1000)) {
    return "Výška musí být 0,1 až 1 000 mm.";
  }
  if (crosses(outline(sketch))) return "Strany tvaru se kříží. Posuň body nebo uber vazbu, ať je obrys bez křížení.";
  return validRecipe(recipe(sketch, use)) ? "" : "Tvar je mimo povolený rozsah (max. 1 000 mm, 200 stran).";
}

const reachesOverAxis = (sketch: Sketch): boolean => leftEnd(sketch) < -1e-6;

function leftEnd(sketch: Sketch): number {
  const middles = sketch.bulges.flatMap((bulge, i) => (bulge ? [arcMid(...sideEnds(sketch, i), bulge)] : []));
  return Math.min(...[...sketch.points, ...middles].map(([x]) => x));
}

/** The same sketch, or one that was moved to the right until it can turn about the axis. */
export function besideAxis(sketch: Sketch): Sketch {
  if (!reachesOverAxis(sketch)) return sketch;
  const way = Math.ceil(-1000 * leftEnd(sketch)) / 1000;
  return { ...sketch, points: sketch.points.map(([x, z]): Vec2 => [rounded(x + way, 3), z]) };
}

/** Whether sides pass through one another, or the outline has no area. Sides that only touch don't cross. */
export function crosses(line: readonly Vec2[]): boolean {
  // Every pair of pieces is compared, which the drawing can't wait for in a very long line.
  if (line.length > 1500) return false;
  const next = (i: number) => line[(i + 1) % line.length]!;
  if (Math.abs(signedArea(line)) < 0.0005) return true;
  const last = line.length - 1;
  for (let i = 0; i <= last; i++) {
    for (let j = i + 2; j <= last; j++) {
      if (i === 0 && j === last) continue;
      if (separates(line[i]!, next(i), line[j]!, next(j)) && separates(line[j]!, next(j), line[i]!, next(i)))
        return true;
    }
  }
  return false;
}

/** Whether c and d lie on opposite sides of the line through a and b. */
const separates = (a: Vec2, b: Vec2, c: Vec2, d: Vec2): boolean => cross(a, b, c) * cross(a, b, d) < 0;
