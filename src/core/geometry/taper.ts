import { type BufferAttribute, type BufferGeometry, Vector3 } from "three";

/** Narrows a body towards its top, or widens it with a negative taper; the bottom keeps its size. */
export function applyTaper(geometry: BufferGeometry, taper = 0): void {
  if (!Number.isFinite(taper) || Math.abs(taper) < 0.001) return;
  geometry.computeBoundingBox();
  const bottom = geometry.boundingBox?.min.y ?? 0;
  const height = (geometry.boundingBox?.max.y ?? 0) - bottom;
  if (height < 0.000001) return;

  const positions = geometry.getAttribute("position") as BufferAttribute;
  const point = new Vector3();
  for (let i = 0; i < positions.count; i++) {
    point.fromBufferAttribute(positions, i);
    const factor = Math.max(0.08, 1 - (taper * (point.y - bottom)) / height);
    positions.setXYZ(i, point.x * factor, point.y, point.z * factor);
  }
  geometry.computeVertexNormals();
  geometry.computeBoundingBox();
}
