/** Whether a surface of triangles encloses a solid: what every part has to be that a printer shall print. */
import type { Vec3 } from "../model/types.ts";
import { distinctRows, edgesOfTriangles, nextSide, snapToGrid } from "./distinct-rows.ts";
import { extentOf } from "./surface.ts";

interface Enclosure {
  readonly isClosed: boolean;
  /** What it encloses, less than zero when the surface faces inwards. */
  readonly volume: number;
}

/** Corners this near to one another (of the surface's largest extent) are one corner that was rounded twice. */
const ROUNDING = 1e-5;

/** How far apart, in the surface's own units, corners may lie that are one: everybody who asks whether it is closed asks here. */
export const cornerReach = (corners: ArrayLike<number>): number => ROUNDING * Math.max(...extentOf(corners).size);

/** Nine numbers a triangle. */
export function enclosureOf(corners: ArrayLike<number>): Enclosure {
  const { vertexOf, isClosed } = joinedCorners(corners);
  const hasFace = vertexOf.some((vertex, side) => vertex !== vertexOf[nextSide(side)]);
  return { isClosed: isClosed && hasFace, volume: volumeInside(corners) };
}

/** The vertex on which each corner falls. */
export function joinedCorners(corners: ArrayLike<number>): { vertexOf: Uint32Array; isClosed: boolean } {
  const reach = cornerReach(corners);
  const { numberOf, firstRow } = distinctRows(snapToGrid(corners, reach || 1), 3);
  const loose = looseVertices(numberOf);
  if (!loose.length) return { vertexOf: numberOf, isClosed: true };
  const vertexOf = joined(numberOf, loose, firstRow, corners, reach);
  return { vertexOf, isClosed: !looseVertices(vertexOf).length };
}

/** The vertices along edges that the surface doesn't pass as often one way as the other. */
function looseVertices(index: Uint32Array): number[] {
  const { numberOf, firstRow } = edgesOfTriangles(index);
  const balance = new Int32Array(firstRow.length);
  for (let side = 0; side < index.length; side++) {
    balance[numberOf[side]!]! += Math.sign(index[nextSide(side)]! - index[side]!);
  }
  const loose = new Set<number>();
  balance.forEach((sum, edge) => {
    if (!sum) return;
    const side = firstRow[edge]!;
    loose.add(index[side]!).add(index[nextSide(side)]!);
  });
  return [...loose];
}

/** The triangles with the loose vertices joined that a border of the grid had kept apart. */
function joined(
  index: Uint32Array,
  loose: readonly number[],
  firstCorner: Uint32Array,
  corners: ArrayLike<number>,
  reach: number,
): Uint32Array {
  const at = (vertex: number, axis: number) => corners[3 * firstCorner[vertex]! + axis]!;
  const inRow = [...loose].sort((a, b) => at(a, 0) - at(b, 0));
  const standsFor = Uint32Array.from(firstCorner, (_, vertex) => vertex);
  inRow.forEach((vertex, i) => {
    for (let j = i + 1; j < inRow.length && at(inRow[j]!, 0) - at(vertex, 0) <= reach; j++) {
      const other = inRow[j]!;
      const isNear = [1, 2].every((axis) => Math.abs(at(other, axis) - at(vertex, axis)) <= reach);
      if (isNear) standsFor[other] = standsFor[vertex]!;
    }
  });
  return index.map((vertex) => standsFor[vertex]!);
}

/** Measured from a corner of the surface itself, so that a small part far away loses no digits. */
export function volumeInside(corners: ArrayLike<number>): number {
  const [x, y, z]: Vec3 = [corners[0] ?? 0, corners[1] ?? 0, corners[2] ?? 0];
  let sixfold = 0;
  for (let i = 0; i < corners.length; i += 9) {
    const [ax, ay, az] = [corners[i]! - x, corners[i + 1]! - y, corners[i + 2]! - z];
    const [bx, by, bz] = [corners[i + 3]! - x, corners[i + 4]! - y, corners[i + 5]! - z];
    const [cx, cy, cz] = [corners[i + 6]! - x, corners[i + 7]! - y, corners[i + 8]! - z];
    sixfold += ax * (by * cz - bz * cy) + ay * (bz * cx - bx * cz) + az * (bx * cy - by * cx);
  }
  return sixfold / 6;
}
