/** The triangles of a stored project, as the editor would show and export them. */
import type { CreateCadClient } from "../../../cad/cad-interface.ts";
import { geometry } from "../../../core/geometry/display-geometry.ts";
import { cornersOf } from "../../../core/geometry/three-surface.ts";
import { turned } from "../../../core/geometry/vectors.ts";
import { localRecipe } from "../../../core/model/cad-schema.ts";
import { needsExactSurface } from "../../../core/model/exact-surface.ts";
import { isPrinted } from "../../../core/model/for-others.ts";
import type { Bodies, Body, CadResult } from "../../../core/model/types.ts";
import type { ColorMeshPart } from "../../../exchange/exchange-interface.ts";

/** One coloured mesh for every printed body, and one for its mirror image. */
export async function modelParts(bodies: Bodies, createCADClient: CreateCadClient): Promise<ColorMeshPart[]> {
  const kernel = createCADClient();
  const parts: ColorMeshPart[] = [];
  for (const body of bodies.filter(isPrinted)) {
    const exact = needsExactSurface(body) ? await kernel.analyze(localRecipe(body)) : undefined;
    const corners = placed(exact ? exactCorners(exact) : displayedCorners(body), body);
    parts.push(coloured(body, corners));
    if (body.mirrorX) parts.push(coloured(body, mirrored(corners)));
  }
  return parts;
}

function coloured({ name, color }: Body, positions: Float64Array<ArrayBuffer>): ColorMeshPart {
  const colors = new Array<string>(positions.length / 9).fill(color || "#63b5a0");
  return { name: name || "Dil", positions, colors };
}

function displayedCorners(body: Body): Float64Array {
  const surface = geometry(body);
  const corners = cornersOf(surface, body.size);
  surface.dispose();
  return corners;
}

/** Exact solids have their size already. */
function exactCorners({ mesh: { vertices, triangles } }: CadResult): Float64Array {
  const corners = new Float64Array(triangles.length * 3);
  for (const [i, vertex] of triangles.entries()) corners.set(vertices.subarray(3 * vertex, 3 * vertex + 3), 3 * i);
  return corners;
}

/** Where the body stands, with Z up as slicers have it. */
function placed(corners: Float64Array, { pos, rot }: Body): Float64Array<ArrayBuffer> {
  const [right, up, near] = [turned([1, 0, 0], rot), turned([0, 1, 0], rot), turned([0, 0, 1], rot)];
  const along = (axis: 0 | 1 | 2, i: number) =>
    corners[i]! * right[axis] + corners[i + 1]! * up[axis] + corners[i + 2]! * near[axis] + pos[axis];
  const positions = new Float64Array(corners.length);
  for (let i = 0; i < corners.length; i += 3) {
    positions[i] = along(0, i);
    positions[i + 1] = -along(2, i);
    positions[i + 2] = along(1, i);
  }
  return positions;
}

/** The image across X = 0. Two corners change places, or the triangles would face inwards. */
function mirrored(positions: Float64Array): Float64Array<ArrayBuffer> {
  const image = new Float64Array(positions.length);
  for (let i = 0; i < positions.length; i += 9) {
    [0, 6, 3].forEach((corner, place) => {
      const at = i + 3 * place;
      image[at] = -positions[i + corner]!;
      image[at + 1] = positions[i + corner + 1]!;
      image[at + 2] = positions[i + corner + 2]!;
    });
  }
  return image;
}
