import { type Camera, type Intersection, Raycaster, Vector2 } from "three";
import type { BodyMesh } from "./displayed-part.ts";

/** A place in the window, such as a pointer's. */
export interface ClientPoint {
  readonly clientX: number;
  readonly clientY: number;
}

/** The ray from the eye through a point of the canvas. */
export function rayThrough(canvas: HTMLElement, { clientX, clientY }: ClientPoint, camera: Camera): Raycaster {
  const { left, top, width, height } = canvas.getBoundingClientRect();
  const ray = new Raycaster();
  ray.setFromCamera(new Vector2(((clientX - left) / width) * 2 - 1, 1 - ((clientY - top) / height) * 2), camera);
  return ray;
}

export type SurfaceHit = Intersection<BodyMesh>;

/** Where the ray meets the surfaces that are there, nearest first; a placeholder is nothing to touch. */
export function hitsOf(ray: Raycaster, meshes: readonly BodyMesh[]): SurfaceHit[] {
  return ray.intersectObjects(
    meshes.filter(({ userData }) => !userData.pending),
    false,
  );
}
