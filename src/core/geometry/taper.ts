import { flatNormals, vertexNormals } from "./normals.ts";
import type { Surface } from "./surface.ts";

/** Whether a taper is worth the change: the slightest ones only cost the smooth shading. */
export function isTapered(taper: number | undefined): taper is number {
  return taper !== undefined && Math.abs(taper) >= 0.001;
}

/** The surface narrowed towards its top, or widened by a negative taper; the bottom keeps its size. */
export function tapered(surface: Surface, taper: number): Surface {
  const positions = surface.positions.slice();
  let bottom = Number.POSITIVE_INFINITY;
  let top = Number.NEGATIVE_INFINITY;
  for (let y = 1; y < positions.length; y += 3) {
    bottom = Math.min(bottom, positions[y]!);
    top = Math.max(top, positions[y]!);
  }
  if (top - bottom < 0.000001) return surface;
  for (let i = 0; i < positions.length; i += 3) {
    const factor = Math.max(0.08, 1 - (taper * (positions[i + 1]! - bottom)) / (top - bottom));
    positions[i]! *= factor;
    positions[i + 2]! *= factor;
  }
  const { index } = surface;
  if (!index) return { positions, normals: flatNormals(positions) };
  return { positions, normals: vertexNormals(positions, index), index };
}
