import { Box3, type BufferAttribute, type BufferGeometry, type Ray, Triangle, Vector3 } from "three";
import { distinctRows, snapToGrid } from "./distinct-rows.ts";
import { type PackedLists, packLists } from "./packed-lists.ts";
import { type SculptArrays, sculptArrays } from "./sculpt-geometry.ts";

interface SurfaceHit {
  readonly distance: number;
  readonly point: Vector3;
  /** The unit normal of the triangle. */
  readonly normal: Vector3;
  /** The normal blended from those of the three vertices: strokes follow it, so that facets don't show. */
  readonly softNormal: Vector3;
}

/** Where a ray meets the surface from outside or from inside, nearest first. Its direction has the length 1. */
export type SurfaceSearch = (ray: Ray, from: "outside" | "inside") => SurfaceHit[];

/** Blocks along the longest side of the surface: few enough to try them all, small enough to pass over most triangles. */
const BLOCKS_PER_SIDE = 12;

/**
 * Makes a search for a surface whose positions change between one ray and the next. Triangles that lie close together
 * share a block, and only the boxes around the blocks are measured again after a change. Every dab of a stroke needs
 * that, and bringing a search tree up to date takes several times as long.
 */
export function surfaceSearch(geometry: BufferGeometry): SurfaceSearch {
  const arrays = sculptArrays(geometry);
  const positions = geometry.getAttribute("position") as BufferAttribute;
  const { triangles, vertices } = blocksOf(arrays);
  const boxes = Array.from({ length: triangles.start.length - 1 }, () => new Box3());
  const triangle = new Triangle();
  const point = new Vector3();
  let measuredVersion: number | undefined;

  return (ray, from) => {
    if (positions.version !== measuredVersion) measureBlocks(arrays, vertices, boxes);
    measuredVersion = positions.version;
    const hits: SurfaceHit[] = [];
    boxes.forEach((box, block) => {
      if (!ray.intersectsBox(box)) return;
      for (let i = triangles.start[block]!; i < triangles.start[block + 1]!; i++) {
        const { a, b, c } = cornersOf(arrays, triangles.items[i]!, triangle);
        const isHit =
          from === "outside"
            ? ray.intersectTriangle(a, b, c, true, point)
            : ray.intersectTriangle(c, b, a, true, point);
        if (!isHit) continue;
        hits.push({
          distance: ray.origin.distanceTo(point),
          point: point.clone(),
          normal: triangle.getNormal(new Vector3()),
          softNormal: softNormal(arrays, triangles.items[i]!, triangle, point),
        });
      }
    });
    return hits.sort((one, other) => one.distance - other.distance);
  };
}

function cornersOf({ position, index }: SculptArrays, first: number, target: Triangle): Triangle {
  target.a.fromArray(position, 3 * index[first]!);
  target.b.fromArray(position, 3 * index[first + 1]!);
  target.c.fromArray(position, 3 * index[first + 2]!);
  return target;
}

function softNormal({ normal, index }: SculptArrays, first: number, { a, b, c }: Triangle, point: Vector3): Vector3 {
  const [u, v, w] = [0, 1, 2].map((corner) => new Vector3().fromArray(normal, 3 * index[first + corner]!));
  return Triangle.getInterpolation(point, a, b, c, u!, v!, w!, new Vector3())!.normalize();
}

/** The triangles of each block, by their first places in the index, and the vertices that they use. */
function blocksOf(arrays: SculptArrays): { triangles: PackedLists; vertices: PackedLists } {
  const { index } = arrays;
  const centers = new Float64Array(index.length);
  const triangle = new Triangle();
  const center = new Vector3();
  const bounds = new Box3();
  for (let first = 0; first < index.length; first += 3) {
    cornersOf(arrays, first, triangle).getMidpoint(center).toArray(centers, first);
    bounds.expandByPoint(center);
  }
  const cell = Math.max(...bounds.getSize(center)) / BLOCKS_PER_SIDE || 1;
  const { numberOf: blockOf, firstRow: blocks } = distinctRows(snapToGrid(centers, cell), 3);

  const uses = new Float64Array(index.length * 2);
  index.forEach((vertex, corner) => {
    uses[2 * corner] = blockOf[Math.floor(corner / 3)]!;
    uses[2 * corner + 1] = vertex;
  });
  const corners = distinctRows(uses, 2).firstRow;
  return {
    triangles: packLists(blockOf, blocks.length, (row) => 3 * row),
    vertices: packLists(
      corners.map((corner) => uses[2 * corner]!),
      blocks.length,
      (row) => index[corners[row]!]!,
    ),
  };
}

function measureBlocks({ position }: SculptArrays, { start, items }: PackedLists, boxes: readonly Box3[]): void {
  const point = new Vector3();
  boxes.forEach((box, block) => {
    box.makeEmpty();
    for (let i = start[block]!; i < start[block + 1]!; i++) box.expandByPoint(point.fromArray(position, 3 * items[i]!));
  });
}
