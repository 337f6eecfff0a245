import { type BufferGeometry, Ray, Vector3, type Vector3Like } from "three";
import { edgesOfTriangles, nextSide } from "./distinct-rows.ts";
import { triangleNormal } from "./normals.ts";
import { type PackedLists, packLists } from "./packed-lists.ts";
import { type SculptArrays, sculptArrays } from "./sculpt-geometry.ts";
import { type SurfaceSearch, surfaceSearch } from "./surface-search.ts";

/**
 * What the brushes need to know of one geometry. It holds as long as only the positions change; refining makes a new
 * geometry, which needs a new state.
 */
export interface SculptBrushState {
  /** The neighbours of every vertex. */
  readonly vertices: PackedLists;
  /** The triangles around every vertex, each by its first place in the index. */
  readonly incident: PackedLists;
  /** For every triangle, at its first place in the index, its normal when the state was made, as long as twice its area. */
  readonly initialNormals: Float32Array;
  /** Where the current dab wants to move each vertex, where the vertex stood before, and how much of the way it goes. */
  readonly delta: Float32Array;
  readonly previous: Float32Array;
  readonly strengths: Float32Array;
  /** The corners of the triangles that the last try would have folded. */
  readonly constrained: Set<number>;
  readonly smoothed: Float32Array;
  readonly smoothNext: Float32Array;
  readonly smoothWeights: Float32Array;
  /** The thinnest wall that brushes leave (mm). */
  readonly minimumWall: number;
  /** Finds the surface under the pointer, and the far side of a wall. */
  readonly search: SurfaceSearch;
  /**
   * How far a brush may press in at a point of the surface whose outward direction is `direction`. The centre of a
   * mirrored stroke need not lie on the surface, which is then looked for within `searchDistance`.
   */
  inwardLimit(center: Vector3Like, direction: Vector3Like, mirrored?: boolean, searchDistance?: number): number;
}

export function createSculptBrushState(geometry: BufferGeometry): SculptBrushState {
  const arrays = sculptArrays(geometry);
  const { position, index } = arrays;
  const count = position.length / 3;
  const size = geometry.boundingBox!.getSize(new Vector3());
  const minimumWall = 0.035 * Math.min(size.x, size.y, size.z);
  const search = surfaceSearch(geometry);
  return {
    vertices: neighboursOf(index, count),
    incident: packLists(index, count, (corner) => corner - (corner % 3)),
    initialNormals: normalsOf(arrays),
    delta: new Float32Array(position.length),
    previous: new Float32Array(position.length),
    strengths: new Float32Array(count),
    constrained: new Set(),
    smoothed: new Float32Array(position.length),
    smoothNext: new Float32Array(position.length),
    smoothWeights: new Float32Array(count),
    minimumWall,
    search,
    inwardLimit: wallProbe(search, minimumWall),
  };
}

function neighboursOf(index: Uint32Array, count: number): PackedLists {
  const edges = edgesOfTriangles(index).firstRow;
  // Every edge stands here twice, so that each end finds the other.
  const ends = new Uint32Array(edges.length * 2);
  edges.forEach((side, edge) => {
    ends[2 * edge] = index[side]!;
    ends[2 * edge + 1] = index[nextSide(side)]!;
  });
  return packLists(ends, count, (end) => ends[end ^ 1]!);
}

function normalsOf({ position, index }: SculptArrays): Float32Array {
  const normals = new Float32Array(index.length);
  const normal = new Vector3();
  for (let first = 0; first < normals.length; first += 3) {
    triangleNormal(position, index, first, normal);
    normal.toArray(normals, first);
  }
  return normals;
}

function wallProbe(search: SurfaceSearch, minimumWall: number): SculptBrushState["inwardLimit"] {
  // The ray starts just under the surface, or it would meet the triangle that it starts from.
  const offset = 0.02 * minimumWall;
  const ray = new Ray();
  return (center, direction, mirrored = false, searchDistance = 0) => {
    const outward = new Vector3().copy(direction);
    const surface = new Vector3().copy(center);
    ray.direction.copy(outward).negate();
    if (mirrored) {
      ray.origin.copy(surface).addScaledVector(outward, searchDistance);
      const entry = search(ray, "outside").find(
        (hit) => hit.distance <= 2 * searchDistance && hit.normal.dot(outward) > 0.15,
      );
      if (!entry) return 0;
      surface.copy(entry.point);
    }
    ray.origin.copy(surface).addScaledVector(ray.direction, offset);
    const [exit] = search(ray, "inside");
    return exit ? Math.max(0, exit.distance + offset - minimumWall) * 0.18 : Number.POSITIVE_INFINITY;
  };
}
