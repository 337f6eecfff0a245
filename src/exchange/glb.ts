/** Displayed meshes as one binary glTF 2.0 file for game engines and 3D viewers. */
import { Box3, type BufferGeometry, Color, Matrix3, type Mesh, Vector3 } from "three";
import type { FileWriters, GlbEntry } from "./exchange-interface.ts";

const FLOAT = 5126;
const VERTEX_ATTRIBUTES = 34962;
const TRIANGLES = 4;
/** 100 mm are one unit. */
const USUAL_SCALE = 0.01;

export const exportMeshesToGLB: FileWriters["exportMeshesToGLB"] = (
  entries,
  { scale = USUAL_SCALE, game = false } = {},
) => {
  if (!entries.length) throw new Error("Ve scéně nejsou žádné díly pro export GLB.");
  const shaped = entries.filter(({ mesh }) => mesh.geometry.hasAttribute("position"));
  if (!shaped.length) throw new Error("Nepodařilo se připravit geometrii pro export GLB.");
  const placement = placementOf(
    shaped.map(({ mesh }) => mesh),
    scale,
    game,
  );
  const drawn = shaped.filter(({ mesh }) => cornerCount(mesh.geometry) > 0);
  const corners = drawn.reduce((sum, { mesh }) => sum + cornerCount(mesh.geometry), 0);
  const buffer = new Float32Array(corners * 6);
  let used = 0;
  const views = drawn.map(({ mesh }) => {
    const length = cornerCount(mesh.geometry) * 3;
    const [positions, normals] = [0, length].map((start) => buffer.subarray(used + start, used + start + length));
    const at = { positions: used * 4, normals: (used + length) * 4, length: length * 4 };
    used += length * 2;
    return { ...at, box: writeMesh(mesh, placement, positions as Float32Array, normals as Float32Array) };
  });
  return packed(description(drawn, views, buffer.byteLength), new Uint8Array(buffer.buffer));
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
    eachCorner(mesh, (corner) => {
      box.expandByPoint(point.fromBufferAttribute(position, corner).applyMatrix4(mesh.matrixWorld));
    });
  }
  const origin = box.getCenter(new Vector3());
  if (!game) return { origin, scale };
  const size = box.getSize(new Vector3());
  return { origin: origin.setY(box.min.y), scale: 1 / Math.max(size.x, size.z, 0.000001) };
}

const cornerCount = ({ index, attributes }: BufferGeometry): number => index?.count ?? attributes.position?.count ?? 0;

/** Calls `take` with the vertex of every corner, triangle by triangle; a mirrored mesh is turned to face outwards again. */
function eachCorner({ geometry, matrixWorld }: Mesh, take: (vertex: number) => void): void {
  const { index } = geometry;
  const order = matrixWorld.determinant() < 0 ? [0, 2, 1] : [0, 1, 2];
  for (let first = 0; first < cornerCount(geometry); first += 3) {
    for (const step of order) take(index ? index.getX(first + step) : first + step);
  }
}

/** Fills in a mesh as it stands in the world, and answers the box of its corners. */
function writeMesh(mesh: Mesh, { origin, scale }: Placement, positions: Float32Array, normals: Float32Array): Box3 {
  const position = mesh.geometry.getAttribute("position");
  const normal = mesh.geometry.hasAttribute("normal") ? mesh.geometry.getAttribute("normal") : undefined;
  const turn = new Matrix3().getNormalMatrix(mesh.matrixWorld);
  const box = new Box3();
  const vector = new Vector3();
  let at = 0;
  eachCorner(mesh, (vertex) => {
    vector.fromBufferAttribute(position, vertex).applyMatrix4(mesh.matrixWorld).sub(origin).multiplyScalar(scale);
    box.expandByPoint(vector);
    vector.toArray(positions, at);
    if (normal) vector.fromBufferAttribute(normal, vertex).applyMatrix3(turn).normalize().toArray(normals, at);
    at += 3;
  });
  if (!normal) writeFaceNormals(positions, normals);
  return box;
}

function writeFaceNormals(positions: Float32Array, normals: Float32Array): void {
  const [a, b, c] = [new Vector3(), new Vector3(), new Vector3()];
  for (let at = 0; at < positions.length; at += 9) {
    a.fromArray(positions, at);
    b.fromArray(positions, at + 3).sub(a);
    c.fromArray(positions, at + 6).sub(a);
    b.cross(c).normalize();
    for (let corner = 0; corner < 9; corner += 3) b.toArray(normals, at + corner);
  }
}

interface MeshViews {
  readonly positions: number;
  readonly normals: number;
  readonly length: number;
  readonly box: Box3;
}

/** The file's JSON part. Every mesh has a node, a material, and two views of the buffer. */
function description(entries: readonly GlbEntry[], views: readonly MeshViews[], byteLength: number): object {
  const names = entries.map(({ name }) => name || "Dil");
  const view = (byteOffset: number, length: number) => ({
    buffer: 0,
    byteOffset,
    byteLength: length,
    target: VERTEX_ATTRIBUTES,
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
    accessors: views.flatMap(({ length, box }, i) => {
      const vectors = { componentType: FLOAT, count: length / 12, type: "VEC3" };
      const range = { min: box.min.toArray(), max: box.max.toArray() };
      return [
        { bufferView: 2 * i, ...vectors, ...range },
        { bufferView: 2 * i + 1, ...vectors },
      ];
    }),
    bufferViews: views.flatMap(({ positions, normals, length }) => [view(positions, length), view(normals, length)]),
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
function packed(json: object, buffer: Uint8Array): Uint8Array<ArrayBuffer> {
  const text = new TextEncoder().encode(JSON.stringify(json));
  const bufferStart = 28 + padded(text.length);
  const file = new Uint8Array(bufferStart + padded(buffer.length));
  const words = new DataView(file.buffer);
  const write = (offset: number, ...values: number[]) => {
    values.forEach((value, i) => {
      words.setUint32(offset + i * 4, value, true);
    });
  };
  write(0, 0x46546c67, 2, file.length, padded(text.length), 0x4e4f534a);
  file.fill(0x20, 20, 20 + padded(text.length));
  file.set(text, 20);
  write(bufferStart - 8, padded(buffer.length), 0x004e4942);
  file.set(buffer, bufferStart);
  return file;
}
