/** Where a hollow part can be open at the top. */
import Flatbush from "flatbush";
import { rimOf } from "../../core/geometry/mesh-ops.ts";
import { segmentDistance } from "../../core/model/photo-outline.ts";
import type { Vec2, Vec3 } from "../../core/model/types.ts";
import type { Triangle } from "./cavity.ts";

/** So many walls lie between the middle of an opening and its edge, at least: then it is as wide as the wall around it. */
const WIDE = 1.5;

/**
 * Which of the topmost triangles make an opening. The tip of an ear has a few that look up, too; without them it would be a
 * torn tip and no opening.
 */
export function openingOf(tops: readonly Triangle[], points: readonly Vec3[], wall: number): Triangle[] {
  return joinedAreas(tops)
    .filter((area) => isWide(area, points, WIDE * wall - 1e-6))
    .flat();
}

/** Triangles that hang together. */
function joinedAreas(triangles: readonly Triangle[]): Triangle[][] {
  const around = new Map<number, Triangle[]>();
  for (const triangle of triangles) {
    for (const vertex of triangle) {
      const others = around.get(vertex);
      if (others) others.push(triangle);
      else around.set(vertex, [triangle]);
    }
  }
  const left = new Set(triangles);
  return triangles.flatMap((first) => {
    if (!left.delete(first)) return [];
    const area = [first];
    for (const triangle of area) {
      for (const vertex of triangle) {
        for (const next of around.get(vertex) ?? []) if (left.delete(next)) area.push(next);
        around.delete(vertex);
      }
    }
    return [area];
  });
}

/** Whether some place within the area is that far from its edge, seen from above. */
function isWide(area: readonly Triangle[], points: readonly Vec3[], least: number): boolean {
  const seen = (vertex: number): Vec2 => [points[vertex]![0], points[vertex]![2]];
  const rim = rimOf(area).map(([from, to]) => [seen(from), seen(to)] as const);
  const tree = new Flatbush(rim.length);
  for (const [[x1, z1], [x2, z2]] of rim) {
    tree.add(Math.min(x1, x2), Math.min(z1, z2), Math.max(x1, x2), Math.max(z1, z2));
  }
  tree.finish();
  const isFarInside = (place: Vec2) => {
    const [x, z] = place;
    const isNear = (side: number) => segmentDistance(place, ...rim[side]!) < least;
    return !tree.collides(x - least, z - least, x + least, z + least, isNear);
  };
  const middle = (...places: Vec2[]): Vec2 => [
    places.reduce((sum, [x]) => sum + x, 0) / places.length,
    places.reduce((sum, [, z]) => sum + z, 0) / places.length,
  ];
  return area.some((triangle) => {
    const [a, b, c] = triangle.map(seen) as [Vec2, Vec2, Vec2];
    const places = [a, b, c, middle(a, b), middle(b, c), middle(c, a), middle(a, b, c)];
    return places.some(isFarInside);
  });
}
