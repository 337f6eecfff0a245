import { BufferAttribute, BufferGeometry, Mesh, Triangle, Vector3 } from "three";
import { MeshBVH } from "three-mesh-bvh";
import { geometry } from "../../core/geometry/display-geometry.ts";
import { MAX_PAINTED } from "../../core/model/limits.ts";
import type { Body } from "../../core/model/types.ts";
import { place } from "./displayed-part.ts";
import { type FaceKeys, meshRegions } from "./face-regions.ts";
import { worldCorners } from "./world-triangles.ts";

/** Cosine of the angle by which a face may have been tilted and still be the same one. */
const SAME_SIDE = 0.5;

interface PaintedSurface {
  readonly mesh: Pick<Mesh, "geometry" | "matrixWorld">;
  readonly keys: FaceKeys;
  readonly colors: Body["faceColors"];
}

/**
 * The colours of a painted surface on a part that stands there instead: each flat region has the one that it lies on, or not
 * further from than `reach` (mm). Undefined when they are more than a part can have.
 */
export function carriedPaint({ mesh, keys, colors = {} }: PaintedSurface, part: Body, reach: number) {
  const paints = new Map(Object.entries(colors));
  const before = new BufferAttribute(worldCorners(mesh), 3);
  const tree = new MeshBVH(new BufferGeometry().setAttribute("position", before), { indirect: true });

  const next = new Mesh(geometry(part));
  place(next, part, false);
  const after = new BufferAttribute(worldCorners(next), 3);
  /** One triangle stands for its whole region: the largest. */
  const regions = new Map<string, Triangle>();
  meshRegions(next.geometry).forEach((region = "", i) => {
    const triangle = triangleOf(after, i);
    if (triangle.getArea() > (regions.get(region)?.getArea() ?? 0)) regions.set(region, triangle);
  });
  next.geometry.dispose();

  const found = [...regions].flatMap(([region, triangle]) => {
    const nearest = tree.closestPointToPoint(triangle.getMidpoint(new Vector3()), undefined, 0, reach);
    const color = nearest && paints.get(keys[nearest.faceIndex] ?? "");
    return color && likeness(triangle, triangleOf(before, nearest.faceIndex)) > SAME_SIDE ? [[region, color]] : [];
  });
  return found.length > MAX_PAINTED ? undefined : (Object.fromEntries(found) as Body["faceColors"]);
}

const triangleOf = (corners: BufferAttribute, i: number) =>
  new Triangle().setFromAttributeAndIndices(corners, 3 * i, 3 * i + 1, 3 * i + 2);

const likeness = (one: Triangle, other: Triangle) => one.getNormal(new Vector3()).dot(other.getNormal(new Vector3()));
