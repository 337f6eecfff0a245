import type { Vec2, Vec3 } from "../model/types.ts";
import { volumeInside } from "./enclosure.ts";
import { type Face, type PolyMesh, polygonNormal, sides } from "./poly-mesh.ts";
import { cross, dot, subtract, unit } from "./vectors.ts";

export interface Triangles {
  /** Three vertex numbers for each triangle: those of face 0 first, then those of face 1 and so on. */
  readonly indices: number[];
  readonly faceOfTriangle: number[];
}

/**
 * Cuts every face into triangles between its own corners, wound as the face is. No cut runs between two vertices that
 * an edge or another cut joins already, as far as the face allows it: there the triangles would not be a closed surface.
 */
export function triangulate(mesh: PolyMesh): Triangles {
  const indices: number[] = [];
  const faceOfTriangle: number[] = [];
  const joined = new Set<number>();
  const pair = (a: number, b: number) => Math.min(a, b) * mesh.verts.length + Math.max(a, b);
  const isFree = (a: number, b: number) => !joined.has(pair(a, b));
  for (const face of mesh.faces) for (const [from, to] of sides(face)) joined.add(pair(from, to));

  mesh.faces.forEach((face, index) => {
    const triangles = soundFan(mesh.verts, face, isFree) ?? bestCut(mesh.verts, face, isFree);
    for (const [a, b, c] of triangles) {
      indices.push(a, b, c);
      faceOfTriangle.push(index);
      if (face.length > 3) joined.add(pair(a, b)).add(pair(b, c)).add(pair(c, a));
    }
  });
  return { indices, faceOfTriangle };
}

/** The enclosed volume, negative when the faces are wound inward. */
export function volume(mesh: PolyMesh): number {
  return volumeInside(triangulate(mesh).indices.flatMap((vertex) => mesh.verts[vertex]!));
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

type Triangle = [number, number, number];
type Question = (a: number, b: number) => boolean;

const fan = (face: Face): Triangle[] => face.slice(2).map((corner, i) => [face[0]!, face[i + 1]!, corner]);

/** All triangles from one corner, the first that sees the whole face and whose cuts are free. */
function soundFan(verts: readonly Vec3[], face: Face, isFree: Question): Triangle[] | undefined {
  if (face.length === 3) return fan(face);
  const normal = polygonNormal(verts, face);
  for (let tip = 0; tip < face.length; tip++) {
    const triangles = fan([...face.slice(tip), ...face.slice(0, tip)]);
    const isSound = triangles.every(([a, b, c], i) => {
      const [from, u, v] = [verts[a]!, verts[b]!, verts[c]!];
      return dot(cross(subtract(u, from), subtract(v, from)), normal) > LEAST_TURN && (i === 0 || isFree(a, b));
    });
    if (isSound) return triangles;
  }
  return undefined;
}

/**
 * Of all ways to cut a face, one with the fewest folded triangles and, among these, the fewest cuts that are not free:
 * the best cut of every run of corners is made up of the best cuts of shorter runs.
 */
function bestCut(verts: readonly Vec3[], face: Face, isFree: Question): Triangle[] {
  const flat = flattened(verts, face);
  const count = face.length;
  const price = new Float64Array(count * count);
  const tips = new Uint32Array(count * count);
  for (let run = 2; run < count; run++) {
    for (let from = 0; from + run < count; from++) {
      const to = from + run;
      let best = Number.POSITIVE_INFINITY;
      for (let tip = from + 1; tip < to; tip++) {
        const fold = doubleArea(flat[from]!, flat[tip]!, flat[to]!) > LEAST_TURN ? 0 : count;
        const total = price[from * count + tip]! + price[tip * count + to]! + fold;
        if (total >= best) continue;
        best = total;
        tips[from * count + to] = tip;
      }
      price[from * count + to] = best + (isFree(face[from]!, face[to]!) ? 0 : 1);
    }
  }
  const trianglesOfRun = (from: number, to: number): Triangle[] => {
    if (to - from < 2) return [];
    const tip = tips[from * count + to]!;
    return [[face[from]!, face[tip]!, face[to]!], ...trianglesOfRun(from, tip), ...trianglesOfRun(tip, to)];
  };
  return trianglesOfRun(0, count - 1);
}

/** The corners of a face in its own plane, turning the same way as the face does. */
function flattened(verts: readonly Vec3[], face: Face): Vec2[] {
  const normal = polygonNormal(verts, face);
  const u = unit(cross(Math.abs(normal[0]) < 0.9 ? [1, 0, 0] : [0, 1, 0], normal));
  const v = cross(normal, u);
  return face.map((corner) => [dot(verts[corner]!, u), dot(verts[corner]!, v)]);
}

const doubleArea = (a: Vec2, b: Vec2, c: Vec2): number => (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]);
