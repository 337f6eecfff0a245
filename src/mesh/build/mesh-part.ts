import { meshBody } from "../../core/geometry/mesh-body.ts";
import { mapped } from "../../core/model/axes.ts";
import { MAX_PROJECT_TRIANGLES } from "../../core/model/limits.ts";
import type { Look } from "../../core/model/look.ts";
import { rounded } from "../../core/model/numbers.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Body, MeshBody, Vec3 } from "../../core/model/types.ts";

/** Nine coordinates a triangle, in millimetres; seen from outside, its corners run counter-clockwise. */
type Triangles = ArrayLike<number>;

/** Where the triangles were built, and what the part looks like; without a place they lie in the world. */
type MeshPartLook = Partial<Look & Pick<Body, "pos" | "rot">> & Pick<Body, "name">;

/** A new part from triangles, which stays where they are. */
export function finalizeMeshBody(triangles: Triangles, look: MeshPartLook): MeshBody {
  if (!triangles.length || triangles.length % 9) throw new Refusal("Nepodařilo se vytvořit platnou síť.");
  if (triangles.length / 9 > MAX_PROJECT_TRIANGLES) {
    throw new Refusal("Výsledná síť překračuje limit trojúhelníků projektu.");
  }
  const base = { pos: [0, 0, 0], rot: [0, 0, 0], color: "#63b5a0", ...look, id: crypto.randomUUID() } as const;
  const part = meshBody({ position: triangles }, base);
  const whole = (vector: Vec3) => mapped(vector, (value) => rounded(value, 3));
  return { ...part, size: whole(part.size), pos: whole(part.pos) };
}
