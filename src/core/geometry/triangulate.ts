import type { Vec2, Vec3 } from "../model/types.ts";
import { type Face, type PolyMesh, polygonNormal } from "./poly-mesh.ts";
import { cross, dot, subtract, unit } from "./vectors.ts";

export interface Triangles {
  /** Three vertex numbers for each triangle: those of face 0 first, then those of face 1 and so on. */
  readonly indices: number[];
  readonly faceOfTriangle: number[];
}

/** Cuts every face into triangles between its own corners, wound as the face is. */
export function triangulate(mesh: PolyMesh): Triangles {
  const indices: number[] = [];
  const faceOfTriangle: number[] = [];
  mesh.faces.forEach((face, index) => {
    const triangles = face.length === 3 || isConvex(mesh.verts, face) ? fan(face) : earClip(mesh.verts, face);
    for (const triangle of triangles) {
      indices.push(...triangle);
      faceOfTriangle.push(index);
    }
  });
  return { indices, faceOfTriangle };
}

/** The enclosed volume, negative when the faces are wound inward. */
export function volume(mesh: PolyMesh): number {
  const { indices } = triangulate(mesh);
  const corner = (i: number) => mesh.verts[indices[i]!]!;
  let sixfold = 0;
  for (let i = 0; i < indices.length; i += 3) sixfold += dot(corner(i), cross(corner(i + 1), corner(i + 2)));
  return sixfold / 6;
}

const LEAST_TURN = 1e-12;

/** Whether a polygon turns the same way at every corner; a straight corner counts as a dent. */
export function isConvex(verts: readonly Vec3[], face: Face): boolean {
  const normal = polygonNormal(verts, face);
  return face.every((corner, i) => {
    const a = verts[corner]!;
    const b = verts[face[(i + 1) % face.length]!]!;
    const c = verts[face[(i + 2) % face.length]!]!;
    return dot(cross(subtract(b, a), subtract(c, b)), normal) > LEAST_TURN;
  });
}

function fan(face: Face): Face[] {
  return face.slice(2).map((corner, i) => [face[0]!, face[i + 1]!, corner]);
}

/** Cuts off one corner after another that has no other corner in its triangle. */
export function earClip(verts: readonly Vec3[], face: Face): Face[] {
  const flat = flattened(verts, face);
  const left = face.map((_, i) => i);
  const ears: number[][] = [];
  const earAt = (i: number): number[] | undefined => {
    const ear = [left.at(i - 1)!, left[i]!, left[(i + 1) % left.length]!];
    const [a, b, c] = ear.map((corner) => flat[corner]!) as [Vec2, Vec2, Vec2];
    if (doubleArea(a, b, c) <= LEAST_TURN) return undefined;
    const blocked = left.some(
      (other) => !ear.some((own) => face[own] === face[other]) && covers(a, b, c, flat[other]!),
    );
    return blocked ? undefined : ear;
  };
  while (left.length > 3) {
    const tip = left.findIndex((_, i) => earAt(i));
    if (tip < 0) break;
    ears.push(earAt(tip)!);
    left.splice(tip, 1);
  }
  return [...ears, ...fan(left)].map((ear) => ear.map((corner) => face[corner]!));
}

/** The corners of a face in its own plane, turning the same way as the face does. */
function flattened(verts: readonly Vec3[], face: Face): Vec2[] {
  const normal = polygonNormal(verts, face);
  const u = unit(cross(Math.abs(normal[0]) < 0.9 ? [1, 0, 0] : [0, 1, 0], normal));
  const v = cross(normal, u);
  return face.map((corner) => [dot(verts[corner]!, u), dot(verts[corner]!, v)]);
}

const doubleArea = (a: Vec2, b: Vec2, c: Vec2): number => (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]);

const covers = (a: Vec2, b: Vec2, c: Vec2, point: Vec2): boolean =>
  doubleArea(a, b, point) >= 0 && doubleArea(b, c, point) >= 0 && doubleArea(c, a, point) >= 0;
