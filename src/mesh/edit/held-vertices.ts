import { mirrorPartners, transformVerts, turnMirrored } from "../../core/geometry/mesh-ops.ts";
import { mean } from "../../core/geometry/vectors.ts";
import type { Vec3 } from "../../core/model/types.ts";
import type { EditedMesh } from "./edited-mesh.ts";
import type { Move } from "./transform-rules.ts";

/** The selected vertices from the moment a hand takes hold of them until it lets go. */
export interface HeldVertices {
  /** Their middle. */
  readonly pivot: Vec3;
  /** Moves them from where they lay at the beginning, so that rounding never adds up. */
  move(move: Move, symmetric: boolean): void;
  /** They have arrived. */
  settle(): void;
}

export function holdVertices(edited: EditedMesh): HeldVertices {
  const { mesh } = edited;
  const verts = edited.selectedVerts();
  // Once they have moved, the partners no longer lie opposite each other.
  const partners = mirrorPartners(mesh, verts);
  const touched = new Set([
    ...verts,
    ...[...verts].map((vertex) => partners[vertex]!).filter((partner) => partner >= 0),
  ]);
  const places = [...touched].map((vertex) => [vertex, mesh.verts[vertex]!] as const);
  let last: { readonly move: Move; readonly moved: ReadonlySet<number> } | undefined;
  return {
    pivot: mean([...verts].map((vertex) => mesh.verts[vertex]!)),
    move(move, symmetric) {
      for (const [vertex, point] of places) mesh.verts[vertex] = point;
      transformVerts(mesh, verts, move, symmetric, partners);
      last = { move, moved: symmetric ? touched : verts };
    },
    settle() {
      if (last) turnMirrored(mesh, last.moved, last.move);
    },
  };
}
