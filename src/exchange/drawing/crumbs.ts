import type { DrawingSegment } from "../../editor/editor-interface.ts";
import { chains } from "../chains.ts";

/** What is shorter isn't drawn. */
export const SHORTEST = 0.05;

type Point = readonly [x: number, y: number, z: number];

/**
 * The rim of a small hole consists of edges that are too short to be drawn, and the whole hole would be missing. Such
 * edges are joined to longer ones where they follow one another.
 */
export function joinedCrumbs(segments: readonly DrawingSegment[]): readonly DrawingSegment[] {
  const crumbs: [Point, Point][] = [];
  const whole = segments.filter(([x1, y1, z1, x2, y2, z2]) => {
    if (Math.hypot(x2 - x1, y2 - y1, z2 - z1) >= SHORTEST) return true;
    crumbs.push([
      [x1, y1, z1],
      [x2, y2, z2],
    ]);
    return false;
  });
  return crumbs.length ? [...whole, ...[...chains(crumbs, keyOf)].flatMap(inLongerSteps)] : segments;
}

const keyOf = (point: Point) => point.map((value) => Math.round(value * 10_000)).join();

function inLongerSteps(points: readonly Point[]): DrawingSegment[] {
  const corners = points.slice(0, 1);
  for (const point of points) {
    const [x, y, z] = corners.at(-1) as Point;
    if (Math.hypot(point[0] - x, point[1] - y, point[2] - z) >= SHORTEST) corners.push(point);
  }
  // The last piece takes in what is left, so that a closed rim stays closed.
  if (corners.length > 1) corners[corners.length - 1] = points.at(-1) as Point;
  return corners.slice(1).map((point, i) => [...(corners[i] as Point), ...point]);
}
