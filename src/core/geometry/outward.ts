/** Bodies whose surface faces inwards, as some programs write them, turned the right way out. */
import { AXES } from "../model/axes.ts";
import type { Vec3 } from "../model/types.ts";
import { edgesOfTriangles } from "./distinct-rows.ts";
import { joinedCorners, volumeInside } from "./enclosure.ts";
import { heightAt } from "./ground.ts";
import { extentOf } from "./surface.ts";
import { add, cross, length, scaled, subtract } from "./vectors.ts";

type Corners = Float32Array<ArrayBuffer> | Float64Array<ArrayBuffer>;

interface Shell {
  readonly triangles: readonly number[];
  readonly min: Vec3;
  readonly max: Vec3;
  readonly volume: number;
  readonly isInverted: boolean;
}

/**
 * The same triangles (nine numbers each) with every body's surface facing outwards. What faces inwards where another body has
 * material is the wall of a hollow, and stays; within a body that is turned it is turned, too.
 */
export function facingOutwards<Given extends Corners>(corners: Given): Given {
  const shells = shellsOf(corners);
  if (!shells.some(({ isInverted }) => isInverted)) return corners;
  const turned = new Set<Shell>();
  const facesInwards = (shell: Shell) => shell.isInverted !== turned.has(shell);
  // Whatever lies around a shell is larger.
  shells.sort((a, b) => Math.abs(b.volume) - Math.abs(a.volume));
  for (const [i, shell] of shells.entries()) {
    if (!shell.isInverted && !turned.size) continue;
    const around = shells.slice(0, i).filter((other) => isWithin(corners, shell, other));
    if (turned.has(around.at(-1)!)) turned.add(shell);
    const material = around.reduce((sum, other) => sum + (facesInwards(other) ? -1 : 1), 0);
    if (!facesInwards(shell) || material > 0) continue;
    if (!turned.delete(shell)) turned.add(shell);
  }
  if (!turned.size) return corners;
  const result = corners.slice() as Given;
  for (const { triangles } of turned) {
    for (const triangle of triangles) {
      const at = 9 * triangle;
      result.set(corners.subarray(at + 6, at + 9), at + 3);
      result.set(corners.subarray(at + 3, at + 6), at + 6);
    }
  }
  return result;
}

/** Triangles that hang together by their edges. */
function shellsOf(corners: Corners): Shell[] {
  const edges = edgesOfTriangles(joinedCorners(corners).vertexOf);
  const count = corners.length / 9;
  const parent = Uint32Array.from({ length: count }, (_, triangle) => triangle);
  function rootOf(triangle: number): number {
    let root = triangle;
    while (parent[root] !== root) root = parent[root] = parent[parent[root]!]!;
    return root;
  }
  // Where two bodies touch, both have the edge: files name one body after the other.
  const waiting = new Int32Array(edges.firstRow.length).fill(-1);
  for (const [side, edge] of edges.numberOf.entries()) {
    const triangle = Math.floor(side / 3);
    const other = waiting[edge]!;
    waiting[edge] = other < 0 ? triangle : -1;
    if (other >= 0) parent[rootOf(triangle)] = rootOf(other);
  }
  const shells = new Map<number, number[]>();
  for (let triangle = 0; triangle < count; triangle++) {
    const root = rootOf(triangle);
    const shell = shells.get(root);
    if (shell) shell.push(triangle);
    else shells.set(root, [triangle]);
  }
  return [...shells.values()].map((triangles) => shellOf(corners, triangles));
}

function shellOf(corners: Corners, triangles: readonly number[]): Shell {
  const own = new Float64Array(9 * triangles.length);
  for (const [i, triangle] of triangles.entries()) own.set(corners.subarray(9 * triangle, 9 * triangle + 9), 9 * i);
  const { min, max, size } = extentOf(own);
  let opening: Vec3 = [0, 0, 0];
  for (let at = 0; at < own.length; at += 9) {
    const [a, b, c] = [vertexAt(own, at), vertexAt(own, at + 3), vertexAt(own, at + 6)];
    opening = add(opening, scaled(cross(subtract(b, a), subtract(c, a)), 0.5));
  }
  const volume = volumeInside(own);
  // A surface with an opening, such as a landscape, encloses more or less as one looks at it.
  const doubt = (length(opening) * length(size)) / 3;
  return { triangles, min, max, volume, isInverted: volume < -doubt };
}

const vertexAt = (corners: Corners, at: number): Vec3 => [corners[at]!, corners[at + 1]!, corners[at + 2]!];

/** Whether a shell lies in another: a ray from one of its corners leaves the other an odd number of times. */
function isWithin(corners: Corners, { triangles, min, max }: Shell, other: Shell): boolean {
  if (AXES.some((axis) => min[axis] < other.min[axis] || max[axis] > other.max[axis])) return false;
  const [x, y, z] = vertexAt(corners, 9 * triangles[0]!);
  let crossings = 0;
  for (const triangle of other.triangles) {
    // A hair aside, where no edge lies.
    const hit = heightAt(corners, 9 * triangle, x + 1.234e-5, z + 2.345e-5);
    if (hit && hit.y > y) crossings++;
  }
  return crossings % 2 === 1;
}
