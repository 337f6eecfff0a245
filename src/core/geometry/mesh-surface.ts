import { decodePositions } from "../model/mesh-data.ts";
import type { EncodedMesh, Vec3 } from "../model/types.ts";
import { distinctRows, snapToGrid } from "./distinct-rows.ts";
import { creasedNormals, flatNormals, SMOOTH_ANGLE, vertexNormals } from "./normals.ts";
import { type Surface, spread } from "./surface.ts";

/** A larger mesh has not come out of the sculpting tools, whatever its body says. */
const MAX_SCULPTED = 60_000;

/** Sculpting joins corners in cells of this size; so does its display. */
const SCULPT_CELL = 0.001;

export type Shading = "flat" | "creased" | "sculpted";

/** The triangles of an encoded mesh in their stored order. */
export function meshSurface(mesh: EncodedMesh | undefined, shading: Shading, size: Vec3): Surface {
  const positions = decodePositions(mesh);
  if (shading === "creased") return { positions, normals: creasedNormals(positions, SMOOTH_ANGLE, size) };
  const welded = shading === "sculpted" && positions.length / 9 <= MAX_SCULPTED ? weldedSurface(positions) : null;
  return welded ?? { positions, normals: flatNormals(positions) };
}

/** Soft all round, as the brushes have left it; nothing for a mesh so fine that welding would lose triangles. */
function weldedSurface(positions: Float32Array): Surface | null {
  const { numberOf: index, firstRow } = distinctRows(snapToGrid(positions, SCULPT_CELL), 3);
  for (let i = 0; i < index.length; i += 3) {
    const [a, b, c] = [index[i]!, index[i + 1]!, index[i + 2]!];
    if (a === b || b === c || c === a) return null;
  }
  const vertices = spread(positions, firstRow);
  return { positions: spread(vertices, index), normals: spread(vertexNormals(vertices, index), index) };
}
