import type { Manifold, ManifoldToplevel } from "manifold-3d";
import { SphereGeometry } from "three";

/** Models as the editor gives them for printing: nine numbers for each triangle, with Y up. */

/** 100 mm in 100,000 triangles. */
export const ball = (): ArrayLike<number> =>
  new SphereGeometry(50, 320, 160).toNonIndexed().getAttribute("position").array;

/** 210 × 160 mm with 300 round holes. */
export function drilledPlate({ Manifold }: ManifoldToplevel, height: number): Float32Array {
  const drill = Manifold.cylinder(height + 20, 3, 3, 64, true);
  const holes = Array.from({ length: 300 }, (_, i) =>
    drill.translate([(i % 20) * 10 - 95, Math.floor(i / 20) * 10 - 70, 0]),
  );
  return trianglesOf(Manifold.difference([Manifold.cube([210, 160, height], true), ...holes]));
}

export function trianglesOf(solid: Manifold): Float32Array {
  const { triVerts, vertProperties } = solid.rotate([-90, 0, 0]).getMesh();
  return Float32Array.from({ length: triVerts.length * 3 }, (_, i) => {
    return vertProperties[triVerts[Math.floor(i / 3)]! * 3 + (i % 3)]!;
  });
}
