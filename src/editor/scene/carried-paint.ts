import { BufferAttribute, BufferGeometry, Mesh, Triangle, Vector3 } from "three";
import { MeshBVH } from "three-mesh-bvh";
import { geometry } from "../../core/geometry/display-geometry.ts";
import { MAX_PAINTED } from "../../core/model/limits.ts";
import type { Body } from "../../core/model/types.ts";
import { type BodyMesh, place } from "./displayed-part.ts";
import { meshRegions } from "./face-regions.ts";
import { worldCorners } from "./world-triangles.ts";

/** Cosine of the angle by which a face may have been tilted and still be the same one. */
const SAME_SIDE = 0.5;

/**
 * The painted faces of a displayed part on a mesh that is to take its place. Each flat region has the colour that it lies on,
 * or not further from it than `reach` (mm). Undefined when they are more than a part can have.
 */
export function carriedPaint(shown: BodyMesh, mesh: Body, reach: number): Body["faceColors"] {
  const { body, surface, faceKeys } = shown.userData;
  const paints = new Map(Object.entries(body.faceColors ?? {}));
  const keys = faceKeys();
  const before = new BufferAttribute(worldCorners({ geometry: surface, matrixWorld: shown.matrixWorld }), 3);
  const tree = new MeshBVH(new BufferGeometry().setAttribute("position", before), { indirect: true });

  const next = new Mesh(geometry(mesh));
  place(next, mesh, false);
  const after = new BufferAttribute(worldCorners(next), 3);
  /** One triangle stands for its whole region: the largest. */
  const regions = new Map<string, Triangle>();
  meshRegions(next.geometry).forEach((region = "", i) => {
    const triangle = triangleOf(after, i);
    if (triangle.getArea() > (regions.get(region)?.getArea() ?? 0)) regions.set(region, triangle);
  });
  next.geometry.dispose();

  const colors = [...regions].flatMap(([region, triangle]) => {
    const nearest = tree.closestPointToPoint(triangle.getMidpoint(new Vector3()), undefined, 0, reach);
    const color = nearest && paints.get(keys[nearest.faceIndex] ?? "");
    return color && likeness(triangle, triangleOf(before, nearest.faceIndex)) > SAME_SIDE ? [[region, color]] : [];
  });
  return colors.length > MAX_PAINTED ? undefined : Object.fromEntries(colors);
}

const triangleOf = (corners: BufferAttribute, i: number) =>
  new Triangle().setFromAttributeAndIndices(corners, 3 * i, 3 * i + 1, 3 * i + 2);

const likeness = (one: Triangle, other: Triangle) => one.getNormal(new Vector3()).dot(other.getNormal(new Vector3()));
