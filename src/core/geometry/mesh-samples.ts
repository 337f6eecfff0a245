/** Small solids and a repeatable die for the tests and benchmarks of this room. */
import { BufferAttribute, BufferGeometry } from "three";
import type { Vec3 } from "../model/types.ts";
import { type Face, PolyMesh, triangulate } from "./mesh-ops.ts";

/** The unit cube, or a box of the given size, centred on the origin. */
export function box(x = 1, y = 1, z = 1): PolyMesh {
  const verts = [0, 1, 2, 3, 4, 5, 6, 7].map(
    (i) => [((i & 1) - 0.5) * x, (((i >> 1) & 1) - 0.5) * y, ((i >> 2) - 0.5) * z] as const,
  );
  const faces: Face[] = [
    [0, 2, 3, 1],
    [4, 5, 7, 6],
    [0, 1, 5, 4],
    [2, 6, 7, 3],
    [0, 4, 6, 2],
    [1, 3, 7, 5],
  ];
  return new PolyMesh(verts, faces);
}

/** The triangles of a mesh as importers give them: nine numbers each, no shared corners. */
export function looseTriangles(mesh: PolyMesh): Float32Array {
  return Float32Array.from(triangulate(mesh).indices.flatMap((vertex) => mesh.verts[vertex]!));
}

/** The same as a geometry of the renderer. */
export function displayed(mesh: PolyMesh): BufferGeometry {
  return new BufferGeometry().setAttribute("position", new BufferAttribute(looseTriangles(mesh), 3));
}

/** A ball of quads with triangles at its two poles, twice `around` × (`bands` − 1) triangles in all. */
export function sphere(around: number, bands: number, radius = 1): PolyMesh {
  const verts: Vec3[] = [[0, radius, 0]];
  const faces: Face[] = [];
  const last = 1 + around * (bands - 1);
  const at = (band: number, step: number): number => {
    if (band === 0) return 0;
    return band === bands ? last : 1 + (band - 1) * around + (step % around);
  };
  for (let band = 0; band < bands; band++) {
    const down = (Math.PI * (band + 1)) / bands;
    for (let step = 0; step < around; step++) {
      const turn = (2 * Math.PI * step) / around;
      if (band < bands - 1) {
        verts.push([
          radius * Math.sin(down) * Math.cos(turn),
          radius * Math.cos(down),
          -radius * Math.sin(down) * Math.sin(turn),
        ]);
      }
      const corners = [at(band, step), at(band + 1, step), at(band + 1, step + 1), at(band, step + 1)];
      faces.push([...new Set(corners)]);
    }
  }
  verts.push([0, -radius, 0]);
  return new PolyMesh(verts, faces);
}

/** The shape of a ten-sided die for `n` = 5: two fans of `n` kites whose rims interlock. */
export function trapezohedron(n: number): PolyMesh {
  const rim = Array.from({ length: 2 * n }, (_, i): Vec3 => {
    const turn = (Math.PI * i) / n;
    return [Math.cos(turn), i % 2 ? -0.1 : 0.1, -Math.sin(turn)];
  });
  const [top, bottom] = [2 * n, 2 * n + 1];
  const at = (i: number) => i % (2 * n);
  const kites = rim.map((_, i) => (i % 2 ? [bottom, at(i + 2), at(i + 1), i] : [top, i, at(i + 1), at(i + 2)]));
  return new PolyMesh([...rim, [0, 1, 0], [0, -1, 0]], kites);
}

/** A whole number below `sides`, the same row of numbers for the same seed. */
export type Dice = (sides: number) => number;

export function dice(seed: number): Dice {
  let state = seed;
  return (sides) => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) % sides;
  };
}

export const pick = <T>(roll: Dice, list: readonly T[]): T => list[roll(list.length)]!;
