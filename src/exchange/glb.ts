/** Displayed meshes as one binary glTF 2.0 file for game engines and 3D viewers. */
import { Box3, type BufferGeometry, Color, Matrix3, type Mesh, Vector3 } from "three";
import { Refusal } from "../core/model/refusal.ts";
import type { FileWriters, GlbEntry } from "./exchange-interface.ts";

const FLOAT = 5126;
const VERTEX_ATTRIBUTES = 34962;
const TRIANGLES = 4;
const UP = new Vector3(0, 1, 0);
/** 100 mm are one unit. */
const USUAL_SCALE = 0.01;

export const exportMeshesToGLB: FileWriters["exportMeshesToGLB"] = (
  entries,
  { scale = USUAL_SCALE, game = false } = {},
) => {
  if (!entries.length) throw new Refusal("Ve scéně nejsou žádné díly pro export GLB.");
  const shaped = entries.filter(({ mesh }) => mesh.geometry.hasAttribute("position"));
  if (!shaped.length) throw new Refusal("Nepodařilo se připravit geometrii pro export GLB.");
  const placement = placementOf(
    shaped.map(({ mesh }) => mesh),
    scale,
    game,
  );
  const drawn = shaped.filter(({ mesh }) => cornerCount(mesh.geometry) > 0);
  const shapes = drawn.map(({ mesh }) => shapeOf(mesh, placement));
  const buffer = shapes.flatMap(({ positions, normals }) => [positions, normals]);
  return packed(description(drawn, shapes, buffer), buffer);
};

interface Placement {
  readonly origin: Vector3;
  readonly scale: number;
}

function placementOf(meshes: readonly Mesh[], scale: number, game: boolean): Placement {
  const box = new Box3();
  const point = new Vector3();
  for (const mesh of meshes) {
    mesh.updateWorldMatrix(true, false);
    const position = mesh.geometry.getAttribute("position");
    for (let i = 0; i < position.count; i++) {
      box.expandByPoint(point.fromBufferAttribute(position, i).applyMatrix4(mesh.matrixWorld));
    }
  }
  const origin = box.getCenter(new Vector3());
  if (!game) return { origin, scale };
  const size = box.getSize(new Vector3());
  return { origin: origin.setY(box.min.y), scale: 1 / Math.max(size.x, size.z, 0.000001) };
}

const cornerCount = ({ index, attributes }: BufferGeometry): number => index?.count ?? attributes.position?.count ?? 0;

/** The vertex of every corner, triangle by triangle; a mirrored mesh is turned to face outwards again. */
function cornersOf({ geometry, matrixWorld }: Mesh): Uint32Array {
  const corners = Uint32Array.from(
    geometry.index?.array ?? { length: cornerCount(geometry) },
    (vertex, i) => vertex ?? i,
  );
  if (matrixWorld.determinant() < 0) {
    for (let i = 0; i < corners.length; i += 3) corners.subarray(i + 1, i + 3).reverse();
  }
  return corners;
}

/** A mesh as it stands in the world: three corners for each triangle. */
interface Shape {
  readonly positions: Float32Array;
  readonly normals: Float32Array;
  readonly box: Box3;
}

function shapeOf(mesh: Mesh, { origin, scale }: Placement): Shape {
  const position = mesh.geometry.getAttribute("position");
  const normal = mesh.geometry.hasAttribute("normal") ? mesh.geometry.getAttribute("normal") : undefined;
  const turn = new Matrix3().getNormalMatrix(mesh.matrixWorld);
  const corners = cornersOf(mesh);
  const positions = new Float32Array(corners.length * 3);
  const normals = new Float32Array(corners.length * 3);
  const box = new Box3();
  const vector = new Vector3();
  let at = 0;
  for (const vertex of corners) {
    vector.fromBufferAttribute(position, vertex).applyMatrix4(mesh.matrixWorld).sub(origin).multiplyScalar(scale);
    box.expandByPoint(vector);
    put(vector, positions, at);
    if (normal) put(vector.fromBufferAttribute(normal, vertex).applyMatrix3(turn).normalize(), normals, at);
    at += 3;
  }
  fillNormals(positions, normals);
  return { positions, normals, box };
}

/** The vector's own `toArray` serves lists of every kind, and makes the whole export take more than twice as long. */
function put({ x, y, z }: Vector3, list: Float32Array, at: number): void {
  list[at] = x;
  list[at + 1] = y;
  list[at + 2] = z;
}

/** Corners without a normal get that of their triangle; viewers refuse one without a length, even where nothing is seen. */
function fillNormals(positions: Float32Array, normals: Float32Array): void {
  const [a, b, c] = [new Vector3(), new Vector3(), new Vector3()];
  for (let at = 0; at < positions.length; at += 9) {
    for (let corner = at; corner < at + 9; corner += 3) {
      if (normals[corner] || normals[corner + 1] || normals[corner + 2]) continue;
      a.fromArray(positions, at);
      b.fromArray(positions, at + 3).sub(a);
      c.fromArray(positions, at + 6).sub(a);
      b.cross(c).normalize();
      put(b.lengthSq() ? b : b.copy(UP), normals, corner);
    }
  }
}

/** The file's JSON part. Every mesh has a node, a material, and two views of the buffer. */
function description(entries: readonly GlbEntry[], shapes: readonly Shape[], buffer: readonly Float32Array[]): object {
  const names = entries.map(({ name }) => name || "Dil");
  let byteLength = 0;
  const bufferViews = buffer.map((list) => {
    const view = { buffer: 0, byteOffset: byteLength, byteLength: list.byteLength, target: VERTEX_ATTRIBUTES };
    byteLength += list.byteLength;
    return view;
  });
  return {
    asset: { version: "2.0", generator: "Zelvorn Orvantis Ship Studio" },
    scene: 0,
    scenes: [{ name: "Ship", nodes: names.map((_, i) => i) }],
    nodes: names.map((name, mesh) => ({ name, mesh })),
    meshes: names.map((name, i) => ({
      name,
      primitives: [{ attributes: { POSITION: 2 * i, NORMAL: 2 * i + 1 }, material: i, mode: TRIANGLES }],
    })),
    materials: entries.map((entry, i) => ({ name: names[i], ...surfaceOf(entry) })),
    accessors: shapes.flatMap(({ positions, box }, i) => {
      const vectors = { componentType: FLOAT, count: positions.length / 3, type: "VEC3" };
      const range = { min: box.min.toArray(), max: box.max.toArray() };
      return [
        { bufferView: 2 * i, ...vectors, ...range },
        { bufferView: 2 * i + 1, ...vectors },
      ];
    }),
    bufferViews,
    buffers: [{ byteLength }],
  };
}

function surfaceOf({ color, material }: GlbEntry) {
  const rgb = new Color(color).toArray();
  const emissive = Math.min(1, material?.emissive ?? 0);
  return {
    pbrMetallicRoughness: {
      baseColorFactor: [...rgb, 1],
      metallicFactor: material?.metalness ?? 0.35,
      roughnessFactor: material?.roughness ?? 0.45,
    },
    doubleSided: true,
    ...(emissive > 0 && { emissiveFactor: rgb.map((value) => value * emissive) }),
  };
}

const padded = (length: number) => Math.ceil(length / 4) * 4;

/** Header, description and buffer in one file; its parts begin at multiples of four bytes. */
function packed(json: object, buffer: readonly Float32Array[]): Uint8Array<ArrayBuffer> {
  const text = new TextEncoder().encode(JSON.stringify(json));
  const bufferStart = 28 + padded(text.length);
  const bufferLength = buffer.reduce((sum, { byteLength }) => sum + byteLength, 0);
  const file = new Uint8Array(bufferStart + bufferLength);
  const words = new DataView(file.buffer);
  const write = (offset: number, ...values: number[]) => {
    values.forEach((value, i) => {
      words.setUint32(offset + i * 4, value, true);
    });
  };
  write(0, 0x46546c67, 2, file.length, padded(text.length), 0x4e4f534a);
  file.fill(0x20, 20, 20 + padded(text.length));
  file.set(text, 20);
  write(bufferStart - 8, bufferLength, 0x004e4942);
  const floats = new Float32Array(file.buffer, bufferStart);
  let used = 0;
  for (const list of buffer) {
    floats.set(list, used);
    used += list.length;
  }
  return file;
}
