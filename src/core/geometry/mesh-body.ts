import { type Look, lookOf } from "../model/look.ts";
import { encodePositions } from "../model/mesh-data.ts";
import { Refusal } from "../model/refusal.ts";
import type { Body, MeshBody, Vec3 } from "../model/types.ts";
import { add, mean, subtract, turned } from "./vectors.ts";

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
export function meshBody({ position, ...given }: Triangles, base: MeshBodyBase, sculpted = false): MeshBody {
  const index = given.index ?? Uint32Array.from({ length: position.length / 3 }, (_, corner) => corner);
  const { min, max } = boxOfTriangles(position, index);
  const size = subtract(max, min);
  if (!size.every((extent) => extent >= LEAST_SIZE && extent <= MOST_SIZE)) {
    throw new Refusal("Rozměry tvarovaného dílu musí zůstat mezi 0,001 a 1 000 mm.");
  }
  const center = mean([min, max]);
  const positions = new Float32Array(index.length * 3);
  for (let i = 0; i < positions.length; i++) {
    const axis = i % 3;
    positions[i] = (position[3 * index[(i - axis) / 3]! + axis]! - center[axis]!) / size[axis]!;
  }
  return {
    ...lookOf(base),
    type: "mesh",
    rot: [...base.rot],
    size,
    pos: add(base.pos, turned(center, base.rot)),
    ...(sculpted && { sculpted }),
    mesh: { encoding: "float32-le", triangles: index.length / 3, positions: encodePositions(positions) },
  };
}

/** The same, shown with soft edges all over. */
export const sculptMeshBody = (triangles: Triangles, base: MeshBodyBase): MeshBody => meshBody(triangles, base, true);

function boxOfTriangles(position: ArrayLike<number>, index: ArrayLike<number>): { min: Vec3; max: Vec3 } {
  const min: [number, number, number] = [Infinity, Infinity, Infinity];
  const max: [number, number, number] = [-Infinity, -Infinity, -Infinity];
  for (let i = 0; i < index.length; i++) {
    for (let axis = 0; axis < 3; axis++) {
      const value = position[3 * index[i]! + axis]!;
      min[axis] = Math.min(min[axis]!, value);
      max[axis] = Math.max(max[axis]!, value);
    }
  }
  return { min, max };
}
