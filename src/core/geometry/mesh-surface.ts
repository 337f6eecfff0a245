import { decodePositions } from "../model/mesh-data.ts";
import type { EncodedMesh, Vec3 } from "../model/types.ts";
import { weldTriangles } from "./distinct-rows.ts";
import { creasedNormals, flatNormals, SMOOTH_ANGLE, vertexNormals } from "./normals.ts";
import { MAX_SCULPT_TRIANGLES, SCULPT_CELL } from "./sculpt-limits.ts";
import { type Surface, spread } from "./surface.ts";

type Shading = "flat" | "creased" | "sculpted";

/** The triangles of an encoded mesh in their stored order. */
export function meshSurface(mesh: EncodedMesh | undefined, shading: Shading, size: Vec3): Surface {
  const positions = decodePositions(mesh);
  if (shading === "creased") return { positions, normals: creasedNormals(positions, SMOOTH_ANGLE, size) };
  // A larger mesh has not come out of the sculpting tools, whatever its body says.
  const isSculpted = shading === "sculpted" && positions.length / 9 <= MAX_SCULPT_TRIANGLES;
  const welded = isSculpted ? weldedSurface(positions) : null;
  return welded ?? { positions, normals: flatNormals(positions) };
}

/** Soft all round, as the brushes have left it; null for a mesh so fine that welding would lose triangles. */
function weldedSurface(positions: Float32Array): Surface | null {
  const { index, firstCorner } = weldTriangles(positions, SCULPT_CELL);
  if (index.length < positions.length / 3) return null;
  const vertices = spread(positions, firstCorner);
  return { positions: spread(vertices, index), normals: spread(vertexNormals(vertices, index), index) };
}
