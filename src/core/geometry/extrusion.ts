import { BufferAttribute, BufferGeometry, ShapeUtils, Vector2 } from "three";
import { holesOf, profileOf } from "../model/through-holes.ts";
import type { Body, Vec2 } from "../model/types.ts";

/** A curve counts as round from here on; `holeError` allows for what such a polygon lacks of its ellipse. */
const ROUND = 96;

const SQUARE: readonly Vec2[] = [
  [-0.5, -0.5],
  [0.5, -0.5],
  [0.5, 0.5],
  [-0.5, 0.5],
];

/** An ellipse as a polygon; `turn` 1 runs counter-clockwise (an outline), −1 clockwise (an opening). */
export function ellipse(center: Vec2, radii: Vec2, turn: 1 | -1): Vec2[] {
  return Array.from({ length: ROUND }, (_, corner): Vec2 => {
    const angle = (turn * corner * 2 * Math.PI) / ROUND;
    return [center[0] + radii[0] * Math.cos(angle), center[1] + radii[1] * Math.sin(angle)];
  });
}

/** An extruded sketch, or a box or cylinder with through holes. */
export function profileExtrusion(body: Body): BufferGeometry {
  const [width, , depth] = body.size;
  const openings = holesOf(body).map(({ x, z, diameter }) =>
    ellipse([x / width, -z / depth], [diameter / 2 / width, diameter / 2 / depth], -1),
  );
  return extrude(profileOf(body) === "circle" ? ellipse([0, 0], [0.5, 0.5], 1) : SQUARE, openings);
}

/**
 * A flat shape, counter-clockwise with clockwise openings, as a body of unit height. The point (u, v) of the shape
 * stands at x = u and z = −v: seen from above, the sketch keeps its handedness.
 */
export function extrude(outline: readonly Vec2[], openings: readonly (readonly Vec2[])[] = []): BufferGeometry {
  const loops = [outline, ...openings];
  const corners = loops.flat();
  const caps = triangulate(outline, openings);
  // Each cap has the corners once; each wall has four of its own, so that every face is shaded flat.
  const positions = new Float32Array(corners.length * 6 * 3);
  const normals = new Float32Array(positions.length);
  const index: number[] = [];
  let count = 0;
  const vertex = ([u, v]: Vec2, y: number, nx: number, ny: number, nz: number) => {
    positions.set([u, y, -v], count * 3);
    normals.set([nx, ny, nz], count * 3);
    return count++;
  };

  for (const corner of corners) vertex(corner, 0.5, 0, 1, 0);
  for (const corner of corners) vertex(corner, -0.5, 0, -1, 0);
  const bottom = corners.length;
  for (const [a, b, c] of caps) index.push(a, b, c, bottom + a, bottom + c, bottom + b);

  for (const loop of loops) {
    for (const [i, from] of loop.entries()) {
      const to = loop[(i + 1) % loop.length] as Vec2;
      const [du, dv] = [to[0] - from[0], to[1] - from[1]];
      const length = Math.hypot(du, dv) || 1;
      const side = [dv / length, 0, du / length] as const;
      const a = vertex(from, -0.5, ...side);
      const b = vertex(to, -0.5, ...side);
      const c = vertex(to, 0.5, ...side);
      const d = vertex(from, 0.5, ...side);
      index.push(a, b, c, a, c, d);
    }
  }
  return new BufferGeometry()
    .setAttribute("position", new BufferAttribute(positions, 3))
    .setAttribute("normal", new BufferAttribute(normals, 3))
    .setIndex(index);
}

function triangulate(outline: readonly Vec2[], openings: readonly (readonly Vec2[])[]) {
  const points = (loop: readonly Vec2[]) => loop.map(([u, v]) => new Vector2(u, v));
  return ShapeUtils.triangulateShape(points(outline), openings.map(points)) as [number, number, number][];
}
