import { decodeBase64, encodeBase64 } from "./base64.ts";
import { askingOnce, isRecord, isVector, isWholeWithin, isWithin } from "./checks.ts";
import { MAX_MESH_TRIANGLES } from "./limits.ts";
import { RecentCache } from "./recent-cache.ts";
import { Refusal } from "./refusal.ts";
import type { Bodies, EncodedMesh, MeshBody, Vec3 } from "./types.ts";

const CHARACTERS_PER_TRIANGLE = 48;
const NUMBERS_PER_TRIANGLE = 9;

/** How far a coordinate may lie outside the unit box, and how much of the box a mesh may leave empty. */
const OUTERMOST = 0.50001;
const REACHED = 0.4999;

/** Each text here has passed every check; two meshes of the greatest size fit. */
const decoded = new RecentCache<string, Float32Array>(
  { entries: 64, size: 16_000_000 },
  (positions) => positions.byteLength,
);

/** The values as little-endian 32-bit floats in base64, ready for the `positions` of a mesh when they fill the unit box. */
export function encodePositions(values: ArrayLike<number>): string {
  const floats = values instanceof Float32Array ? values : Float32Array.from(values);
  return encodeBase64(littleEndian(new Uint8Array(floats.buffer, floats.byteOffset, floats.byteLength)));
}

/** Nine numbers a triangle. The array is shared with other callers: read it, and copy it before any change. */
export function decodePositions(mesh: EncodedMesh | null | undefined): Float32Array {
  if (!hasHeader(mesh)) throw new Refusal("Neplatná geometrie importované sítě.");
  const known = decoded.get(mesh.positions);
  if (known) return known;
  const bytes = decodeBase64(mesh.positions);
  if (bytes?.length !== mesh.triangles * NUMBERS_PER_TRIANGLE * 4) {
    throw new Refusal("Neplatná geometrie importované sítě.");
  }
  const positions = new Float32Array(littleEndian(bytes).buffer);
  checkEnvelope(positions);
  decoded.set(mesh.positions, positions);
  return positions;
}

/** A mesh of coordinates that fill the unit box. They are remembered, so that nobody has to decode it: don't change them. */
function meshOf(coordinates: Float32Array): EncodedMesh {
  checkEnvelope(coordinates);
  const triangles = coordinates.length / NUMBERS_PER_TRIANGLE;
  const mesh = { encoding: "float32-le", triangles, positions: encodePositions(coordinates) } as const;
  decoded.set(mesh.positions, coordinates);
  return mesh;
}

export const validMesh = askingOnce((mesh): mesh is EncodedMesh => {
  try {
    decodePositions(mesh as EncodedMesh);
    return true;
  } catch {
    return false;
  }
});

function hasHeader(mesh: unknown): mesh is EncodedMesh {
  return (
    isRecord(mesh) &&
    mesh.encoding === "float32-le" &&
    isWholeWithin(mesh.triangles, 1, MAX_MESH_TRIANGLES) &&
    typeof mesh.positions === "string" &&
    mesh.positions.length === mesh.triangles * CHARACTERS_PER_TRIANGLE
  );
}

function checkEnvelope(positions: Float32Array): void {
  let fillsBox = true;
  for (let axis = 0; axis < 3; axis++) {
    let min = 0;
    let max = 0;
    for (let index = axis; index < positions.length; index += 3) {
      const value = positions[index]!;
      if (!(Math.abs(value) <= OUTERMOST)) throw new Refusal("Síť obsahuje neplatné souřadnice.");
      if (value < min) min = value;
      else if (value > max) max = value;
    }
    fillsBox &&= min <= -REACHED && max >= REACHED;
  }
  if (!fillsBox) throw new Refusal("Síť nemá platnou normalizovanou obálku.");
}

const isLittleEndian = new Uint8Array(new Uint16Array([1]).buffer)[0] === 1;

/** The same bytes on nearly every machine; on the others a copy with each number turned round. */
function littleEndian(bytes: Uint8Array): Uint8Array {
  if (isLittleEndian) return bytes;
  const turned = bytes.slice();
  for (let from = 0; from < turned.length; from += 4) turned.subarray(from, from + 4).reverse();
  return turned;
}

export function projectTriangleCount(bodies: Bodies): number {
  return bodies.reduce((sum, body) => sum + (body.type === "mesh" ? (body.mesh?.triangles ?? 0) : 0), 0);
}

/** What a reader of mesh files has found, in the file's own units and axes. */
export interface ImportedMesh {
  /** Nine numbers a triangle, moved and stretched into the unit box. */
  readonly coordinates: Float32Array<ArrayBuffer>;
  readonly rawSize: Vec3;
}

export interface ImportOptions {
  readonly name?: string;
  readonly unit?: "mm" | "cm" | "in";
  readonly up?: "Y" | "Z";
  readonly scale?: number;
}

/** Millimetres in one unit of a file. */
export const FILE_UNITS: ReadonlyMap<string, number> = new Map([
  ["mm", 1],
  ["cm", 10],
  ["in", 25.4],
]);

/** The extents of a file's model in the world, where Y points up. */
export function importedSize([x, y, z]: Vec3, up: "Y" | "Z", factor: number): Vec3 {
  return up === "Z" ? [x * factor, z * factor, y * factor] : [x * factor, y * factor, z * factor];
}

/** A new part from a read file, standing on the print bed at the origin. */
export function prepareSTLBody(
  { coordinates, rawSize }: ImportedMesh,
  { name = "", unit = "mm", up = "Z", scale = 1 }: ImportOptions = {},
): MeshBody {
  if (!isVector(rawSize, 3, Number.MIN_VALUE, Number.MAX_VALUE)) {
    throw new Refusal("STL nemá platné prostorové rozměry.");
  }
  const factor = FILE_UNITS.get(unit);
  if (!factor || (up !== "Y" && up !== "Z") || !isWithin(scale, Number.MIN_VALUE, 1000)) {
    throw new Refusal("Zkontroluj jednotky a měřítko importu.");
  }
  const size = importedSize(rawSize, up, factor * scale);
  if (!isVector(size, 3, 0.001, 1000)) {
    throw new Refusal("Rozměry musí být od 0,001 do 1 000 mm. Uprav jednotky nebo měřítko.");
  }
  return {
    id: crypto.randomUUID(),
    type: "mesh",
    name: name.trim().slice(0, 100) || "Import STL",
    size,
    pos: [0, size[1] / 2, 0],
    rot: [0, 0, 0],
    color: "#63b5a0",
    mesh: meshOf(up === "Z" ? withYUp(coordinates) : coordinates),
  };
}

/** The mesh as a mirror across the plane X = 0 shows it, its triangles in the same order. */
export function mirroredMesh(mesh: EncodedMesh): EncodedMesh {
  const positions = decodePositions(mesh);
  const mirrored = new Float32Array(positions.length);
  for (let to = 0; to < positions.length; to += 3) {
    // Two corners change places, so that the outside stays outside.
    const corner = (to / 3) % 3;
    const from = corner === 1 ? to + 3 : corner === 2 ? to - 3 : to;
    mirrored[to] = 0 - positions[from]!;
    mirrored[to + 1] = positions[from + 1]!;
    mirrored[to + 2] = positions[from + 2]!;
  }
  return meshOf(mirrored);
}

function withYUp(coordinates: Float32Array): Float32Array {
  const turned = coordinates.slice();
  for (let corner = 0; corner < turned.length; corner += 3) {
    turned[corner + 1] = coordinates[corner + 2]!;
    turned[corner + 2] = -coordinates[corner + 1]!;
  }
  return turned;
}
