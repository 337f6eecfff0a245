/** Bodies whose surface faces inwards, as some programs write them, turned the right way out. */
import { distinctRows, edgesOfTriangles, FILE_CELL, snapToGrid } from "./distinct-rows.ts";
import { volumeInside } from "./enclosure.ts";

interface Shell {
  readonly triangles: readonly number[];
  readonly volume: number;
}

/**
 * The same triangles (nine numbers each) with every body's surface facing outwards. What faces inwards within another body is
 * the wall of a hollow, and stays; within one that is turned it is turned, too.
 */
export function facingOutwards<Corners extends Float32Array<ArrayBuffer> | Float64Array<ArrayBuffer>>(
  corners: Corners,
): Corners {
  const shells = shellsOf(corners);
  const inverted = shells.filter(
    (shell) => shell.volume < 0 && !shells.some((other) => other !== shell && isWithin(corners, shell, other)),
  );
  if (!inverted.length) return corners;
  const turned = corners.slice() as Corners;
  const isTurned = (shell: Shell) =>
    inverted.includes(shell) || inverted.some((outer) => isWithin(corners, shell, outer));
  for (const { triangles } of shells.filter(isTurned)) {
    for (const triangle of triangles) {
      const at = 9 * triangle;
      turned.set(corners.subarray(at + 6, at + 9), at + 3);
      turned.set(corners.subarray(at + 3, at + 6), at + 6);
    }
  }
  return turned;
}

/** Triangles that hang together by their edges. */
function shellsOf(corners: Float32Array | Float64Array): Shell[] {
  const { numberOf } = distinctRows(snapToGrid(corners, FILE_CELL), 3);
  const edges = edgesOfTriangles(numberOf);
  const count = corners.length / 9;
  const parent = Uint32Array.from({ length: count }, (_, triangle) => triangle);
  function rootOf(triangle: number): number {
    let root = triangle;
    while (parent[root] !== root) root = parent[root] = parent[parent[root]!]!;
    return root;
  }
  for (let side = 0; side < numberOf.length; side++) {
    const first = Math.floor(edges.firstRow[edges.numberOf[side]!]! / 3);
    parent[rootOf(Math.floor(side / 3))] = rootOf(first);
  }
  const shells = new Map<number, number[]>();
  for (let triangle = 0; triangle < count; triangle++) {
    const root = rootOf(triangle);
    const shell = shells.get(root);
    if (shell) shell.push(triangle);
    else shells.set(root, [triangle]);
  }
  return [...shells.values()].map((triangles) => ({ triangles, volume: volumeInside(cornersOf(corners, triangles)) }));
}

function cornersOf(corners: Float32Array | Float64Array, triangles: readonly number[]): Float64Array {
  const own = new Float64Array(9 * triangles.length);
  for (const [i, triangle] of triangles.entries()) own.set(corners.subarray(9 * triangle, 9 * triangle + 9), 9 * i);
  return own;
}

/** Whether a shell lies in another: a ray from one of its corners leaves the other an odd number of times. */
function isWithin(corners: Float32Array | Float64Array, { triangles }: Shell, other: Shell): boolean {
  const [x, y, z] = corners.subarray(9 * triangles[0]!, 9 * triangles[0]! + 3) as unknown as [number, number, number];
  let crossings = 0;
  for (const triangle of other.triangles) {
    const at = 9 * triangle;
    // Upwards; a hair aside, where no edge lies.
    const [ax, az] = [corners[at]! - x - 1.234e-5, corners[at + 2]! - z - 2.345e-5];
    const [bx, bz] = [corners[at + 3]! - x - 1.234e-5, corners[at + 5]! - z - 2.345e-5];
    const [cx, cz] = [corners[at + 6]! - x - 1.234e-5, corners[at + 8]! - z - 2.345e-5];
    const [a, b, c] = [bx * cz - bz * cx, cx * az - cz * ax, ax * bz - az * bx];
    if (!((a > 0 && b > 0 && c > 0) || (a < 0 && b < 0 && c < 0))) continue;
    const height = (a * corners[at + 1]! + b * corners[at + 4]! + c * corners[at + 7]!) / (a + b + c);
    if (height > y) crossings++;
  }
  return crossings % 2 === 1;
}
