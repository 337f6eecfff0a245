/** Edges are picked by their distance on the screen, so that they are as easy to hit at every zoom. */
import { type Camera, Vector3 } from "three";
import type { CadEdge, CadResult } from "../../core/model/types.ts";
import type { BodyMesh } from "../scene/displayed-part.ts";
import { type ClientPoint, hitsOf, rayThrough } from "../scene/rays.ts";
import { edgeChoices, edgeTolerance, nearestOnLine, type ScreenPoint } from "./pick-rules.ts";

/** An exact part in one of the views. */
export interface SeenPart {
  readonly canvas: HTMLElement;
  readonly camera: Camera;
  readonly result: CadResult;
  readonly mesh: BodyMesh;
}

type Tap = ClientPoint & Pick<PointerEvent, "pointerType">;

/** The visible edges that a tap may have meant, the nearest first; `meshes` are what may stand before them. */
export function edgesAt(tap: Tap, seen: SeenPart, meshes: readonly BodyMesh[]): CadEdge[] {
  const found = edgeChoices(closeEdges(tap, seen), (edge) => isVisible(edge, seen, meshes));
  return found.flatMap(({ edgeId }) => seen.result.edges.find(({ id }) => id === edgeId) ?? []);
}

/** The place on an edge that is nearest to a tap. */
interface CloseEdge extends ScreenPoint {
  readonly edgeId: number;
  readonly distance: number;
  /** The ends of the straight piece that it lies on, in the world. */
  readonly piece: readonly [Vector3, Vector3];
}

function closeEdges(tap: Tap, { canvas, camera, result, mesh }: SeenPart): CloseEdge[] {
  const { left, top, width, height } = canvas.getBoundingClientRect();
  const point = { x: tap.clientX - left, y: tap.clientY - top };
  const { lines, edgeGroups } = result.edgeMesh;
  const worldPoint = (index: number) => new Vector3().fromArray(lines, index * 3).applyMatrix4(mesh.matrixWorld);
  const onScreen = (place: Vector3) => {
    const { x, y, z } = place.clone().project(camera);
    return Math.abs(z) <= 1 ? { x: ((x + 1) / 2) * width, y: ((1 - y) / 2) * height } : undefined;
  };
  return edgeGroups.flatMap(({ edgeId, start, count }) => {
    let nearest: CloseEdge | undefined;
    for (let i = start; i < start + count; i += 2) {
      const piece = [worldPoint(i), worldPoint(i + 1)] as const;
      const [a, b] = [onScreen(piece[0]), onScreen(piece[1])];
      if (!a || !b) continue;
      const near = nearestOnLine(point, a, b);
      if (near.distance < (nearest?.distance ?? Number.POSITIVE_INFINITY)) nearest = { ...near, edgeId, piece };
    }
    return nearest && nearest.distance <= edgeTolerance(tap.pointerType) ? nearest : [];
  });
}

/** Whether no surface stands before the edge, where the tap was nearest to it. */
function isVisible({ x, y, piece }: CloseEdge, { canvas, camera }: SeenPart, meshes: readonly BodyMesh[]): boolean {
  const { left, top } = canvas.getBoundingClientRect();
  const ray = rayThrough(canvas, { clientX: x + left, clientY: y + top }, camera);
  const place = new Vector3();
  ray.ray.distanceSqToSegment(...piece, undefined, place);
  const away = place.distanceTo(ray.ray.origin);
  const [hit] = hitsOf(ray, meshes);
  // An edge lies in the surfaces that it bounds.
  return !hit || away <= hit.distance + Math.max(0.03, 0.0005 * away);
}
