import type { Vec3 } from "../model/types.ts";
import { distinctRows, snapToGrid } from "./distinct-rows.ts";
import { packLists } from "./packed-lists.ts";

/** Faces that meet at less than this many degrees are one curved surface. */
export const SMOOTH_ANGLE = 40;

/** Corners that lie in the same cell of this size are one point of the surface. */
const CELL = 0.00001;

/** Unit normals whose squared distance is smaller (a twentieth of a degree) count as one direction. */
const SAME_DIRECTION = 1e-6;

const UNSCALED: Vec3 = [1, 1, 1];

/**
 * Smooth shading with sharp edges: a normal for every corner of a triangle list, averaged over the triangles around
 * it that meet its own at less than `angle` degrees, or over all of them from 180 degrees on. A body's mesh is stored
 * squeezed into the unit box; `scale` is its real size, in which the angles are measured.
 */
export function creasedNormals(
  positions: ArrayLike<number>,
  angle = SMOOTH_ANGLE,
  scale: Vec3 = UNSCALED,
): Float32Array {
  const limit = creaseLimit(angle);
  const weights = triangleNormals(positions, UNSCALED);
  const directions = normalized(triangleNormals(positions, scale));
  const { numberOf, firstRow } = distinctRows(snapToGrid(positions, CELL), 3);
  const { items, start } = packLists(numberOf, firstRow.length, (corner) => corner);
  const normals = new Float32Array(items.length * 3);
  for (let vertex = 0; vertex < firstRow.length; vertex++) {
    writeNormalsAround(items.subarray(start[vertex], start[vertex + 1]), directions, weights, limit, normals);
  }
  return normalized(normals);
}

/**
 * A disc drawn as a fan has thousands of triangles at one vertex. So they are compared once for each direction that
 * occurs among them, not each with each.
 */
function writeNormalsAround(
  corners: Uint32Array,
  directions: Float64Array,
  weights: Float64Array,
  limit: number,
  normals: Float32Array,
): void {
  /** One triangle of every direction, and the sum of the weights of all that share it. */
  const examples: number[] = [];
  const sums: number[] = [];
  const directionOf: number[] = [];
  for (const corner of corners) {
    const triangle = Math.floor(corner / 3) * 3;
    let direction = 0;
    while (direction < examples.length && !sameDirection(directions, examples[direction]!, triangle)) direction++;
    if (direction === examples.length) {
      examples.push(triangle);
      sums.push(0, 0, 0);
    }
    for (let axis = 0; axis < 3; axis++) sums[direction * 3 + axis]! += weights[triangle + axis]!;
    directionOf.push(direction);
  }
  const averages: number[] = [];
  for (const own of examples) {
    let [x, y, z] = [0, 0, 0];
    for (let other = 0; other < examples.length; other++) {
      if (examples[other] !== own && dot(directions, own, examples[other]!) < limit) continue;
      x += sums[other * 3]!;
      y += sums[other * 3 + 1]!;
      z += sums[other * 3 + 2]!;
    }
    averages.push(x, y, z);
  }
  for (let i = 0; i < corners.length; i++) {
    for (let axis = 0; axis < 3; axis++) normals[corners[i]! * 3 + axis] = averages[directionOf[i]! * 3 + axis]!;
  }
}

/** The smallest cosine that still counts as smooth. Rounding must not decide at a right angle or at a full fold. */
function creaseLimit(angle: number): number {
  if (angle >= 180) return Number.NEGATIVE_INFINITY;
  const cosine = Math.cos((angle * Math.PI) / 180);
  return Math.abs(cosine) < 1e-12 ? 0 : cosine;
}

/** The unit normal of each triangle of a list; zero without an area. */
export const faceNormals = (positions: ArrayLike<number>): Float64Array =>
  normalized(triangleNormals(positions, UNSCALED));

/** The same, written to the three corners of each. */
export function flatNormals(positions: ArrayLike<number>): Float32Array {
  const faces = faceNormals(positions);
  const normals = new Float32Array(faces.length * 3);
  for (let i = 0; i < normals.length; i++) normals[i] = faces[Math.floor(i / 9) * 3 + (i % 3)]!;
  return normals;
}

/**
 * A normal for every vertex of an indexed surface: the average of its triangles, the larger ones counting more. Whoever
 * needs them again after every change gives the list to write to.
 */
export function vertexNormals(
  positions: ArrayLike<number>,
  index: ArrayLike<number>,
  normals: Float32Array = new Float32Array(positions.length),
): Float32Array {
  const own = { x: 0, y: 0, z: 0 };
  normals.fill(0);
  for (let first = 0; first < index.length; first += 3) {
    triangleNormal(positions, index, first, own);
    for (let corner = first; corner < first + 3; corner++) {
      const vertex = 3 * index[corner]!;
      normals[vertex]! += own.x;
      normals[vertex + 1]! += own.y;
      normals[vertex + 2]! += own.z;
    }
  }
  return normalized(normals);
}

/** The normal of the triangle that begins at this place of the index, twice as long as the triangle is large. */
export function triangleNormal(
  positions: ArrayLike<number>,
  index: ArrayLike<number>,
  first: number,
  target: { x: number; y: number; z: number },
): void {
  const a = 3 * index[first]!;
  const b = 3 * index[first + 1]!;
  const c = 3 * index[first + 2]!;
  const ux = positions[b]! - positions[a]!;
  const uy = positions[b + 1]! - positions[a + 1]!;
  const uz = positions[b + 2]! - positions[a + 2]!;
  const vx = positions[c]! - positions[a]!;
  const vy = positions[c + 1]! - positions[a + 1]!;
  const vz = positions[c + 2]! - positions[a + 2]!;
  target.x = uy * vz - uz * vy;
  target.y = uz * vx - ux * vz;
  target.z = ux * vy - uy * vx;
}

/** The cross product of two edges of every triangle: it is twice as long as the triangle is large. */
function triangleNormals(positions: ArrayLike<number>, [sx, sy, sz]: Vec3): Float64Array {
  const triangles = Math.floor(positions.length / 9);
  const normals = new Float64Array(triangles * 3);
  for (let corner = 0; corner < normals.length; corner += 3) {
    const o = corner * 3;
    const a = (corner + 1) * 3;
    const b = (corner + 2) * 3;
    const ax = (positions[a]! - positions[o]!) * sx;
    const ay = (positions[a + 1]! - positions[o + 1]!) * sy;
    const az = (positions[a + 2]! - positions[o + 2]!) * sz;
    const bx = (positions[b]! - positions[o]!) * sx;
    const by = (positions[b + 1]! - positions[o + 1]!) * sy;
    const bz = (positions[b + 2]! - positions[o + 2]!) * sz;
    normals[corner] = ay * bz - az * by;
    normals[corner + 1] = az * bx - ax * bz;
    normals[corner + 2] = ax * by - ay * bx;
  }
  return normals;
}

/** Gives every vector the length 1, in place; a zero vector stays zero. */
function normalized<Vectors extends Float32Array | Float64Array>(vectors: Vectors): Vectors {
  for (let i = 0; i < vectors.length; i += 3) {
    const length = Math.sqrt(dot(vectors, i, i)) || 1;
    for (let axis = 0; axis < 3; axis++) vectors[i + axis]! /= length;
  }
  return vectors;
}

function dot(vectors: Float32Array | Float64Array, a: number, b: number): number {
  return vectors[a]! * vectors[b]! + vectors[a + 1]! * vectors[b + 1]! + vectors[a + 2]! * vectors[b + 2]!;
}

function sameDirection(vectors: Float64Array, a: number, b: number): boolean {
  const x = vectors[a]! - vectors[b]!;
  const y = vectors[a + 1]! - vectors[b + 1]!;
  const z = vectors[a + 2]! - vectors[b + 2]!;
  return x * x + y * y + z * z <= SAME_DIRECTION;
}
