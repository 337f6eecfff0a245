import { BufferAttribute, BufferGeometry } from "three";
import { czechNumber } from "../model/numbers.ts";
import { Refusal } from "../model/refusal.ts";
import type { Vec3 } from "../model/types.ts";
import { edgesOfTriangles, nextSide, weldTriangles } from "./distinct-rows.ts";
import { vertexNormals } from "./normals.ts";
import { MAX_SCULPT_TRIANGLES, SCULPT_CELL } from "./sculpt-limits.ts";
import { cornersOf } from "./three-surface.ts";

/** A coarser surface is split until a brush has something to shape. */
const TARGET_TRIANGLES = 4200;

/** The lists behind a sculpting geometry, to be changed in place. */
export interface SculptArrays {
  readonly position: Float32Array;
  readonly normal: Float32Array;
  readonly index: Uint32Array;
}

export function sculptArrays(geometry: BufferGeometry): SculptArrays {
  return {
    position: geometry.getAttribute("position").array as Float32Array,
    normal: geometry.getAttribute("normal").array as Float32Array,
    index: geometry.index!.array as Uint32Array,
  };
}

/** Welds displayed triangles into one surface in the part's own millimetres, fine enough to sculpt when `refine` is set. */
export function createSculptGeometry(source: BufferGeometry, scale: Vec3, refine = true): BufferGeometry {
  const corners = source.index?.count ?? source.getAttribute("position").count;
  if (corners / 3 > MAX_SCULPT_TRIANGLES) {
    throw new Refusal("Pro tvarování vyber díl s nejvýše 60 000 trojúhelníky.");
  }
  let triangles = weldedTriangles(cornersOf(source, scale));
  if (!triangles.index.length) throw new Refusal("Díl nemá povrch, který by šel tvarovat.");
  while (refine && triangles.index.length / 3 < TARGET_TRIANGLES) triangles = splitTriangles(triangles);
  return indexedGeometry(triangles);
}

/** Every triangle split into four, as a new geometry. */
export function subdivideSculptGeometry(geometry: BufferGeometry): BufferGeometry {
  const { position, index } = sculptArrays(geometry);
  const count = index.length / 3;
  if (4 * count > MAX_SCULPT_TRIANGLES) {
    throw new Refusal(`Síť už má ${czechNumber(count)} trojúhelníků (limit ${czechNumber(MAX_SCULPT_TRIANGLES)}).`);
  }
  return indexedGeometry(splitTriangles({ position, index }));
}

/** Brings normals and bounds up to date after positions have changed. */
export function refreshSculptGeometry(geometry: BufferGeometry): void {
  const { position, index, normal } = sculptArrays(geometry);
  vertexNormals(position, index, normal);
  geometry.getAttribute("position").needsUpdate = true;
  geometry.getAttribute("normal").needsUpdate = true;
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
}

interface IndexedArrays {
  readonly position: Float32Array | Float64Array;
  readonly index: Uint32Array;
}

function weldedTriangles(corners: Float64Array): IndexedArrays {
  const { index, firstCorner } = weldTriangles(corners, SCULPT_CELL);
  const position = new Float64Array(firstCorner.length * 3);
  firstCorner.forEach((corner, vertex) => {
    for (let axis = 0; axis < 3; axis++) position[3 * vertex + axis] = corners[3 * corner + axis]!;
  });
  return { position, index };
}

/** Neighbours share the new vertex in the middle of their common edge, so a closed surface stays closed. */
function splitTriangles({ position, index }: IndexedArrays): IndexedArrays {
  const { numberOf: edgeOf, firstRow } = edgesOfTriangles(index);
  const points = new Float64Array(position.length + 3 * firstRow.length);
  points.set(position);
  firstRow.forEach((side, edge) => {
    const from = 3 * index[side]!;
    const to = 3 * index[nextSide(side)]!;
    for (let axis = 0; axis < 3; axis++) {
      points[position.length + 3 * edge + axis] = (position[from + axis]! + position[to + axis]!) / 2;
    }
  });
  const split = new Uint32Array(index.length * 4);
  const firstMiddle = position.length / 3;
  for (let side = 0; side < index.length; side += 3) {
    const [a, b, c] = [index[side]!, index[side + 1]!, index[side + 2]!];
    const [ab, bc, ca] = [
      firstMiddle + edgeOf[side]!,
      firstMiddle + edgeOf[side + 1]!,
      firstMiddle + edgeOf[side + 2]!,
    ];
    split.set([a, ab, ca, ab, b, bc, ca, bc, c, ab, bc, ca], 4 * side);
  }
  return { position: points, index: split };
}

/** A geometry of these triangles with everything that brushes and the renderer need. */
export function indexedGeometry({ position, index }: IndexedArrays): BufferGeometry {
  const geometry = new BufferGeometry();
  geometry.setAttribute("position", new BufferAttribute(new Float32Array(position), 3));
  geometry.setAttribute("normal", new BufferAttribute(new Float32Array(position.length), 3));
  geometry.setIndex(new BufferAttribute(index, 1));
  refreshSculptGeometry(geometry);
  return geometry;
}
