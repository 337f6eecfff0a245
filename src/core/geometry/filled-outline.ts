import Constrainautor from "@kninnug/constrainautor";
import Delaunator from "delaunator";
import type { Vec2 } from "../model/types.ts";

/** An edge of an outline, from one point to another by their numbers. */
export type OutlineEdge = readonly [from: number, to: number];

/**
 * Fills outlines, and what lies between an outline and those of its openings, with well-shaped triangles, which turn
 * counter-clockwise. Points within the outlines become corners of triangles too.
 */
export function filledOutline(points: readonly Vec2[], edges: readonly OutlineEdge[]): [number, number, number][] {
  const framed = [...points, ...farCorners(points)];
  const network = Delaunator.from(framed);
  new Constrainautor(network, edges);
  const { triangles, halfedges } = network;
  const borders = new Set(edges.flatMap(([a, b]) => [a * framed.length + b, b * framed.length + a]));

  // From the frame inwards, every border leads from outside to inside or back.
  const isInside = new Map<number, boolean>();
  const waiting: [triangle: number, inside: boolean][] = [[Math.floor(triangles.indexOf(points.length) / 3), false]];
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const [triangle, inside] = next;
    if (isInside.has(triangle)) continue;
    isInside.set(triangle, inside);
    for (let side = 3 * triangle; side < 3 * triangle + 3; side++) {
      const across = halfedges[side]!;
      if (across < 0) continue;
      const isBorder = borders.has(triangles[side]! * framed.length + triangles[across]!);
      waiting.push([Math.floor(across / 3), inside !== isBorder]);
    }
  }
  // The library turns them clockwise where the second coordinate points up.
  return [...isInside]
    .filter(([, inside]) => inside)
    .map(([triangle]) => [triangles[3 * triangle]!, triangles[3 * triangle + 2]!, triangles[3 * triangle + 1]!]);
}

function farCorners(points: readonly Vec2[]): Vec2[] {
  const reach = points.reduce((most, [x, y]) => Math.max(most, Math.abs(x), Math.abs(y)), 1) * 3;
  return [
    [-reach, -reach],
    [reach, -reach],
    [reach, reach],
    [-reach, reach],
  ];
}
