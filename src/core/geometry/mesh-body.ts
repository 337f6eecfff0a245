import { type Look, lookOf } from "../model/look.ts";
import { encodePositions } from "../model/mesh-data.ts";
import { Refusal } from "../model/refusal.ts";
import type { Body, MeshBody } from "../model/types.ts";
import { extentOf } from "./surface.ts";
import { add, turned } from "./vectors.ts";

/** Triangles in a part's own millimetres: three numbers for each vertex, three vertex numbers for each triangle. */
interface Triangles {
  readonly position: ArrayLike<number>;
  /** Without it every three vertices are a triangle. */
  readonly index?: ArrayLike<number>;
}

/** The part that a mesh replaces. */
type MeshBodyBase = Look & Pick<Body, "pos" | "rot">;

/** Smallest and largest extent of a mesh part (mm). */
const [LEAST_SIZE, MOST_SIZE] = [0.001, 1000];

/**
 * Turns edited triangles back into a part, which stands exactly where they stood in the frame of `base`. Vertices that no
 * triangle uses don't count: editing leaves some behind, and with them the part would not fill its own box.
 */
export function meshBody(triangles: Triangles, base: MeshBodyBase, sculpted = false): MeshBody {
  const corners = cornersOf(triangles);
  const { size, center } = extentOf(corners);
  if (!size.every((extent) => extent >= LEAST_SIZE && extent <= MOST_SIZE)) {
    throw new Refusal("Rozměry tvarovaného dílu musí zůstat mezi 0,001 a 1 000 mm.");
  }
  const positions = new Float32Array(corners.length);
  for (let i = 0; i < positions.length; i++) positions[i] = (corners[i]! - center[i % 3]!) / size[i % 3]!;
  return {
    ...lookOf(base),
    type: "mesh",
    rot: [...base.rot],
    size,
    pos: add(base.pos, turned(center, base.rot)),
    ...(sculpted && { sculpted }),
    mesh: { encoding: "float32-le", triangles: corners.length / 9, positions: encodePositions(positions) },
  };
}

/** The same, shown with soft edges all over. */
export const sculptMeshBody = (triangles: Triangles, base: MeshBodyBase): MeshBody => meshBody(triangles, base, true);

/** Three numbers for each corner of each triangle. */
function cornersOf({ position, index }: Triangles): ArrayLike<number> {
  if (!index) return position;
  const corners = new Float64Array(index.length * 3);
  for (let i = 0; i < corners.length; i++) corners[i] = position[3 * index[Math.floor(i / 3)]! + (i % 3)]!;
  return corners;
}
