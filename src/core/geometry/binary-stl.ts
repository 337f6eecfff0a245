import { FILE_CELL, snapToGrid } from "./distinct-rows.ts";

const HEAD = 84;
const TRIANGLE = 50;

/** The triangles of several lists (nine numbers each, with Z up) as one STL file. The title is for people who look into it. */
export function binaryStl(lists: readonly ArrayLike<number>[], title = ""): Uint8Array<ArrayBuffer> {
  const triangles = lists.reduce((sum, { length }) => sum + length / 9, 0);
  const file = new DataView(new ArrayBuffer(HEAD + triangles * TRIANGLE));
  new TextEncoder().encodeInto(title, new Uint8Array(file.buffer, 0, HEAD - 4));
  let at = HEAD;
  for (const list of lists) {
    const cells = snapToGrid(list, FILE_CELL);
    for (let i = 0; i < list.length; i += 9) {
      if (isCollapsed(cells, i)) continue;
      writeNormal(file, at, list, i);
      // Readers join corners by their bytes, and those of −0 differ from those of 0.
      for (let n = 0; n < 9; n++) file.setFloat32(at + 12 + 4 * n, cells[i + n]! * FILE_CELL + 0, true);
      at += TRIANGLE;
    }
  }
  file.setUint32(HEAD - 4, (at - HEAD) / TRIANGLE, true);
  return new Uint8Array(file.buffer, 0, at);
}

/** Whether two corners are one: at the poles of round faces the mesh has triangles without an area. */
function isCollapsed(cells: Float64Array, i: number): boolean {
  const areSame = (a: number, b: number) =>
    cells[i + a] === cells[i + b] && cells[i + a + 1] === cells[i + b + 1] && cells[i + a + 2] === cells[i + b + 2];
  return areSame(0, 3) || areSame(3, 6) || areSame(6, 0);
}

/** In plain numbers: a model may have hundreds of thousands of triangles. */
function writeNormal(file: DataView, at: number, list: ArrayLike<number>, i: number): void {
  const side = (corner: number, axis: number) => list[i + 3 * corner + axis]! - list[i + axis]!;
  const [ax, ay, az] = [side(1, 0), side(1, 1), side(1, 2)];
  const [bx, by, bz] = [side(2, 0), side(2, 1), side(2, 2)];
  const [x, y, z] = [ay * bz - az * by, az * bx - ax * bz, ax * by - ay * bx];
  const length = Math.hypot(x, y, z) || 1;
  file.setFloat32(at, x / length, true);
  file.setFloat32(at + 4, y / length, true);
  file.setFloat32(at + 8, z / length, true);
}
