/** Reads an STL file, binary or text, as a mesh that fills the unit box. Nothing in the file is trusted. */

import { facingOutwards } from "../../core/geometry/outward.ts";
import { extentOf } from "../../core/geometry/surface.ts";
import { MAX_MESH_TRIANGLES, MAX_STL_BYTES } from "../../core/model/limits.ts";
import type { ImportedMesh } from "../../core/model/mesh-data.ts";
import { Refusal } from "../../core/model/refusal.ts";

export interface ParsedStl extends ImportedMesh {
  readonly format: "binary" | "ascii";
  /** Triangles without any area, which are left out. */
  readonly discarded: number;
}

const HEADER = 84;
const RECORD = 50;
const NORMAL = 12;
const MAX_WORDS = 3 * MAX_MESH_TRIANGLES;
const LARGEST_COORDINATE = 1e12;
const THINNEST = 1e-12;

export function parseSTL(buffer: ArrayBuffer): ParsedStl {
  if (!(buffer instanceof ArrayBuffer) || buffer.byteLength < HEADER || buffer.byteLength > MAX_STL_BYTES) {
    throw new Refusal("Vyber platné STL do 25 MB.");
  }
  const count = new DataView(buffer).getUint32(HEADER - 4, true);
  // Only the length tells the two kinds apart: many binary files begin with "solid" too.
  const isBinary = buffer.byteLength === HEADER + RECORD * count;
  const corners = isBinary ? binaryCorners(buffer, count) : textCorners(buffer);
  for (let i = 0; i < corners.length; i++) {
    if (Math.abs(corners[i]!) <= LARGEST_COORDINATE) continue;
    throw new Refusal("STL obsahuje neplatné souřadnice nebo neúplné trojúhelníky.");
  }
  return { ...normalized(facingOutwards(corners)), format: isBinary ? "binary" : "ascii" };
}

/** Nine numbers for each triangle, like everything below. */
function binaryCorners(buffer: ArrayBuffer, count: number): Float32Array<ArrayBuffer> {
  if (count < 1 || count > MAX_MESH_TRIANGLES) throw new Refusal("STL může mít nejvýše 200 000 trojúhelníků.");
  const view = new DataView(buffer);
  const corners = new Float32Array(count * 9);
  for (let triangle = 0, at = 0; triangle < count; triangle++) {
    const from = HEADER + triangle * RECORD + NORMAL;
    for (let byte = 0; byte < 36; byte += 4) corners[at++] = view.getFloat32(from + byte, true);
  }
  return corners;
}

function textCorners(buffer: ArrayBuffer): Float32Array<ArrayBuffer> {
  const text = decoded(buffer).trimStart();
  if (!/^solid\b/.test(text) || !text.includes("endsolid") || text.includes("\0")) {
    throw new Refusal("Soubor není platné binární ani textové STL.");
  }
  const facets = countOf(text, /\bfacet\s+normal\b/g);
  const ends = countOf(text, /\bendfacet\b/g);
  const vertices = countOf(text, /\bvertex\b/g);
  if (facets < 1 || facets > MAX_MESH_TRIANGLES || ends !== facets || vertices !== 3 * facets) {
    throw new Refusal("STL má neúplné trojúhelníky nebo překračuje limit 200 000 trojúhelníků.");
  }
  // A vertex that lacks a number leaves NaN, which is refused with the other coordinates.
  const corners = new Float32Array(facets * 9).fill(Number.NaN);
  let at = 0;
  for (const [, x, y, z] of text.matchAll(/\bvertex\s+(\S+)\s+(\S+)\s+(\S+)/g)) {
    corners[at++] = Number(x);
    corners[at++] = Number(y);
    corners[at++] = Number(z);
  }
  return corners;
}

function decoded(buffer: ArrayBuffer): string {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(buffer);
  } catch {
    // Only the part's name has other letters than English ones, and older programs write them in their own way.
    const text = new TextDecoder("latin1").decode(buffer);
    if (/^\s*solid\b/.test(text) && !text.includes("\0")) return text;
    throw new Refusal("STL je poškozené nebo má neplatnou délku.");
  }
}

function countOf(text: string, word: RegExp): number {
  let count = 0;
  while (word.test(text)) {
    if (++count > MAX_WORDS) throw new Refusal("STL je příliš podrobné. Zjednoduš síť před importem.");
  }
  return count;
}

/** The triangles that have an area, in the order of the file, moved and stretched into the unit box. */
function normalized(corners: Float32Array<ArrayBuffer>): ImportedMesh & { discarded: number } {
  let end = 0;
  for (let from = 0; from < corners.length; from += 9) {
    if (!hasArea(corners, from)) continue;
    if (end < from) corners.copyWithin(end, from, from + 9);
    end += 9;
  }
  if (!end) throw new Refusal("STL neobsahuje žádný platný trojúhelník.");
  const kept = corners.subarray(0, end);
  const { size: rawSize, center } = extentOf(kept);
  if (rawSize.some((extent) => extent <= THINNEST)) {
    throw new Refusal("STL je rovinná síť bez prostorové výšky. Vlož prostorový díl.");
  }
  for (let i = 0; i < end; i++) kept[i] = (kept[i]! - center[i % 3]!) / rawSize[i % 3]!;
  return { coordinates: kept, rawSize, discarded: (corners.length - end) / 9 };
}

function hasArea(corners: Float32Array, at: number): boolean {
  const side = (to: number, axis: number) => corners[at + to + axis]! - corners[at + axis]!;
  const [ux, uy, uz] = [side(3, 0), side(3, 1), side(3, 2)];
  const [wx, wy, wz] = [side(6, 0), side(6, 1), side(6, 2)];
  return uy * wz !== uz * wy || uz * wx !== ux * wz || ux * wy !== uy * wx;
}
