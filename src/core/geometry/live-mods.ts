import type { LiveMods, Vec3 } from "../model/types.ts";
import { fromTriangles, subdivide, triangulate } from "./mesh-ops.ts";
import { creasedNormals } from "./normals.ts";
import type { Surface } from "./surface.ts";
import { noise3 } from "./value-noise.ts";

/** How many triangles smoothing and refinement may make of one body, all its copies together. */
const MAX_TRIS = 120_000;
const LEAST_PER_COPY = 2000;

/** The waves of the surface noise, in millimetres. */
const WAVE = 15;

/**
 * A body's triangles (nine numbers each, in the unit box) with its live modifiers. The bending happens in real
 * millimetres, so that a body that is not as wide as deep keeps its shape. `normalsOf` gives the finished triangles
 * their shading; it sees a single copy of an array.
 */
export function applyLiveMods(
  corners: Float32Array,
  mods: LiveMods,
  size: Vec3,
  normalsOf: (positions: Float32Array) => Float32Array,
): Surface {
  const { subdiv = 0, noise = 0, twist = 0, bend = 0, array } = mods;
  const copies = Math.max(1, array?.count ?? 1);
  const budget = Math.max(LEAST_PER_COPY, Math.floor(MAX_TRIS / copies));

  let positions = subdiv > 0 ? smoothed(corners, subdiv, budget) : corners.slice();
  if (noise || twist || bend) positions = refined(positions, noise ? 0.04 : 0.08, budget);
  if (noise) addNoise(positions, noise, size);
  if (twist) addTwist(positions, twist, size);
  if (bend) addBend(positions, bend, size);

  const surface = { positions, normals: normalsOf(positions) };
  if (copies === 1) return surface;
  const { dx = 0, dy = 0, dz = 0 } = array ?? {};
  return { ...surface, row: { count: copies, step: [dx / size[0], dy / size[1], dz / size[2]] } };
}

/** Catmull–Clark smoothing as far as the budget allows. A mesh that is too large for it stays as it is. */
function smoothed(corners: Float32Array, levels: number, budget: number): Float32Array {
  try {
    const mesh = fromTriangles(corners, 0.00001);
    for (let level = 0; level < levels && mesh.faces.length * 8 <= budget; level++) subdivide(mesh);
    const { indices } = triangulate(mesh);
    const positions = new Float32Array(indices.length * 3);
    indices.forEach((vertex, corner) => {
      positions.set(mesh.verts[vertex]!, corner * 3);
    });
    return positions;
  } catch {
    return corners.slice();
  }
}

/** Splits triangles into four until their edges are short enough to follow a curve, or the budget is used up. */
function refined(corners: Float32Array, target: number, budget: number): Float32Array {
  let positions = corners;
  for (let pass = 0; pass < 6; pass++) {
    if (longestEdge(positions) <= target || (positions.length / 9) * 4 > budget) break;
    positions = splitInFour(positions);
  }
  return positions;
}

function longestEdge(positions: Float32Array): number {
  let longest = 0;
  for (let triangle = 0; triangle < positions.length; triangle += 9) {
    for (let side = 0; side < 9; side += 3) {
      const a = triangle + side;
      const b = triangle + ((side + 3) % 9);
      const x = positions[a]! - positions[b]!;
      const y = positions[a + 1]! - positions[b + 1]!;
      const z = positions[a + 2]! - positions[b + 2]!;
      longest = Math.max(longest, x * x + y * y + z * z);
    }
  }
  return Math.sqrt(longest);
}

/** Corners A, B, C are 0, 1, 2; the middles of AB, BC, CA are 3, 4, 5. */
const QUARTERS = [0, 3, 5, 3, 1, 4, 5, 4, 2, 3, 4, 5];

function splitInFour(positions: Float32Array): Float32Array {
  const split = new Float32Array(positions.length * 4);
  const points = new Float32Array(18);
  for (let triangle = 0; triangle < positions.length; triangle += 9) {
    for (let i = 0; i < 9; i++) {
      points[i] = positions[triangle + i]!;
      points[9 + i] = (positions[triangle + i]! + positions[triangle + ((i + 3) % 9)]!) / 2;
    }
    for (let corner = 0; corner < 12; corner++) {
      const from = QUARTERS[corner]! * 3;
      const to = triangle * 4 + corner * 3;
      for (let axis = 0; axis < 3; axis++) split[to + axis] = points[from + axis]!;
    }
  }
  return split;
}

/** Moves every point of the surface along its normal. All corners at one point move together, so nothing tears. */
function addNoise(positions: Float32Array, amplitude: number, size: Vec3): void {
  const normals = creasedNormals(positions, 180);
  const [sx, sy, sz] = size;
  for (let i = 0; i < positions.length; i += 3) {
    const [x, y, z] = [positions[i]! * sx, positions[i + 1]! * sy, positions[i + 2]! * sz];
    const distance = noise3(x / WAVE, y / WAVE, z / WAVE) * amplitude;
    for (let axis = 0; axis < 3; axis++) positions[i + axis]! += (normals[i + axis]! * distance) / size[axis]!;
  }
}

/** Turns the top by half the angle one way and the bottom by half the other way. */
function addTwist(positions: Float32Array, degrees: number, [sx, , sz]: Vec3): void {
  const twist = (degrees * Math.PI) / 180;
  for (let i = 0; i < positions.length; i += 3) {
    const [x, z] = [positions[i]! * sx, positions[i + 2]! * sz];
    const angle = twist * positions[i + 1]!;
    positions[i] = (x * Math.cos(angle) - z * Math.sin(angle)) / sx;
    positions[i + 2] = (x * Math.sin(angle) + z * Math.cos(angle)) / sz;
  }
}

/** Rolls the width up into an arc that is as long as the body was wide; a positive angle lifts the ends. */
function addBend(positions: Float32Array, degrees: number, [sx, sy]: Vec3): void {
  const radius = sx / ((degrees * Math.PI) / 180);
  for (let i = 0; i < positions.length; i += 3) {
    const angle = (positions[i]! * sx) / radius;
    const own = radius - positions[i + 1]! * sy;
    positions[i] = (own * Math.sin(angle)) / sx;
    positions[i + 1] = (radius - own * Math.cos(angle)) / sy;
  }
}
