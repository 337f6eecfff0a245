import { add, turned } from "../../core/geometry/vectors.ts";
import { mapped, perAxis } from "../../core/model/axes.ts";
import { MAX_PROJECT_TRIANGLES } from "../../core/model/limits.ts";
import { encodePositions } from "../../core/model/mesh-data.ts";
import { rounded } from "../../core/model/numbers.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Body, MeshBody, Vec3 } from "../../core/model/types.ts";

/** Nine coordinates a triangle, in millimetres; seen from outside, its corners run counter-clockwise. */
type Triangles = ArrayLike<number>;

interface Extent {
  readonly center: Vec3;
  readonly size: Vec3;
  readonly top: number;
}

export function extentOf(triangles: Triangles): Extent {
  const min = [Infinity, Infinity, Infinity];
  const max = [-Infinity, -Infinity, -Infinity];
  for (let i = 0; i < triangles.length; i++) {
    const value = triangles[i]!;
    if (value < min[i % 3]!) min[i % 3] = value;
    if (value > max[i % 3]!) max[i % 3] = value;
  }
  return {
    center: perAxis((axis) => (min[axis]! + max[axis]!) / 2),
    size: perAxis((axis) => max[axis]! - min[axis]!),
    top: max[1]!,
  };
}

/** Where the triangles were built, and what the part looks like; without a place they lie in the world. */
interface MeshPartLook extends Partial<Pick<Body, "pos" | "rot" | "color" | "material" | "mirrorX">> {
  readonly name: string;
}

/** A new part from triangles, which stays where they are. */
export function finalizeMeshBody(triangles: Triangles, look: MeshPartLook): MeshBody {
  if (!triangles.length || triangles.length % 9) throw new Refusal("Nepodařilo se vytvořit platnou síť.");
  const count = triangles.length / 9;
  if (count > MAX_PROJECT_TRIANGLES) throw new Refusal("Výsledná síť překračuje limit trojúhelníků projektu.");

  const { center, size } = extentOf(triangles);
  const extents = mapped(size, (extent) => Math.max(0.001, extent));
  const positions = new Float32Array(triangles.length);
  for (let i = 0; i < positions.length; i++) positions[i] = (triangles[i]! - center[i % 3]!) / extents[i % 3]!;
  const { name, pos = [0, 0, 0], rot = [0, 0, 0], color = "#63b5a0", material, mirrorX } = look;
  const whole = (vector: Vec3) => mapped(vector, (value) => rounded(value, 3));
  return {
    id: crypto.randomUUID(),
    type: "mesh",
    name,
    size: whole(extents),
    pos: center.some((offset) => Math.abs(offset) > 1e-6) ? whole(add(pos, turned(center, rot))) : pos,
    rot,
    color,
    mesh: { encoding: "float32-le", triangles: count, positions: encodePositions(positions) },
    ...(material && { material }),
    ...(mirrorX && { mirrorX }),
  };
}
