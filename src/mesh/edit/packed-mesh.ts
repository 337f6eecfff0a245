import { PolyMesh, type SelectionMode } from "../../core/geometry/mesh-ops.ts";
import type { Vec3 } from "../../core/model/types.ts";
import { EditedMesh } from "./edited-mesh.ts";

/** An edited mesh as it is stored: long lists of short ones would take the store a while. */
interface PackedMesh {
  readonly mode: SelectionMode;
  /** Three numbers for each vertex. */
  readonly verts: Float64Array;
  /** How many corners each face has, and the corners of all faces in turn. */
  readonly counts: Uint32Array;
  readonly corners: Uint32Array;
}

export const packedMesh = {
  pack: ({ mesh: { verts, faces }, mode }: EditedMesh): PackedMesh => ({
    mode,
    verts: Float64Array.from(verts.flat()),
    counts: Uint32Array.from(faces, ({ length }) => length),
    corners: Uint32Array.from(faces.flat()),
  }),
  unpack({ mode, verts, counts, corners }: PackedMesh): EditedMesh {
    const points = Array.from({ length: verts.length / 3 }, (_, i) => [...verts.subarray(3 * i, 3 * i + 3)]);
    let end = 0;
    const faces = Array.from(counts, (count) => {
      end += count;
      return [...corners.subarray(end - count, end)];
    });
    return new EditedMesh(new PolyMesh(points as unknown as Vec3[], faces), mode, true);
  },
};
