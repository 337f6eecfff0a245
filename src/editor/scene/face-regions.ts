import { BufferAttribute, BufferGeometry, Color } from "three";
import { topologyOf } from "../../core/geometry/surface-topology.ts";
import { cornersOf } from "../../core/geometry/three-surface.ts";
import type { Body, CadResult } from "../../core/model/types.ts";

/** One face-paint key a triangle: "c:" and the index of an exact face, or "m:" and the number of a flat region. */
export type FaceKeys = readonly (string | undefined)[];

/** By the triangles where the surface names their source: a part that was hidden comes back with its regions. */
const known = new WeakMap<object, FaceKeys>();

/** The keys of a displayed surface, which is either the body's own or that of its exact result. */
export function faceKeys(surface: BufferGeometry, result?: CadResult): FaceKeys {
  const source: object = surface.userData.source ?? surface;
  const keys = known.get(source) ?? (result ? exactFaceKeys(surface, result) : meshRegions(surface));
  known.set(source, keys);
  return keys;
}

const cornerCount = (surface: BufferGeometry) => surface.index?.count ?? surface.getAttribute("position").count;

function exactFaceKeys(surface: BufferGeometry, result: CadResult): FaceKeys {
  const keys = new Array<string | undefined>(cornerCount(surface) / 3);
  const indexOf = new Map(result.faces.map((face) => [face.id, face.index]));
  for (const { start, count, faceId } of result.mesh.faceGroups) {
    const index = indexOf.get(faceId);
    if (index !== undefined) keys.fill(`c:${index}`, start / 3, (start + count) / 3);
  }
  return keys;
}

/** Neighbours whose normals differ by more than a quarter of a degree are different faces. */
const FLAT = 0.99999;

/** Connected flat regions; each is named after its first triangle. */
export function meshRegions(surface: BufferGeometry): FaceKeys {
  const { triangles, edge, likeness } = topologyOf(cornersOf(surface));
  const parent = Uint32Array.from({ length: triangles }, (_, triangle) => triangle);
  const root = (triangle: number) => {
    let at = triangle;
    while (parent[at] !== at) {
      parent[at] = parent[parent[at]!]!;
      at = parent[at]!;
    }
    return at;
  };
  for (let side = 0; side < triangles * 3; side++) {
    // A third triangle on the same edge is compared with the first one only.
    const own = Math.floor(side / 3);
    const first = Math.floor(edge.firstRow[edge.numberOf[side]!]! / 3);
    if (own === first || likeness(own, first) <= FLAT) continue;
    const [x, y] = [root(own), root(first)];
    parent[Math.max(x, y)] = Math.min(x, y);
  }
  const names = new Map<number, string>();
  return Array.from(parent, (_, triangle) => {
    const region = root(triangle);
    if (!names.has(region)) names.set(region, `m:${region}`);
    return names.get(region);
  });
}

/** The surface with the colours of the body's painted faces; its corners stay shared with the surface where they can. */
export function colorGeometry(surface: BufferGeometry, body: Body, keys: FaceKeys): BufferGeometry {
  const painted = surface.index ? surface.toNonIndexed() : new BufferGeometry();
  if (!surface.index) {
    for (const [name, attribute] of Object.entries(surface.attributes)) painted.setAttribute(name, attribute);
  }
  const paints = new Map(Object.entries(body.faceColors ?? {}));
  const rgb = new Map<string, number[]>();
  const colors = new Float32Array(keys.length * 9);
  keys.forEach((key, triangle) => {
    const text = (key && paints.get(key)) || body.color;
    const color = rgb.get(text) ?? new Color(text).toArray();
    rgb.set(text, color);
    for (let corner = 0; corner < 3; corner++) colors.set(color, triangle * 9 + corner * 3);
  });
  painted.setAttribute("color", new BufferAttribute(colors, 3));
  return painted;
}
