/** The parts of a design as the configurator shows, measures and exports them: closed surfaces side by side on the bed. */
import { volumeInside } from "../core/geometry/enclosure.ts";
import { extentOf } from "../core/geometry/surface.ts";
import { add } from "../core/geometry/vectors.ts";
import { PLA } from "../core/model/materials.ts";
import type { Vec3 } from "../core/model/types.ts";
import type { ColorMeshPart } from "../exchange/exchange-interface.ts";

export interface ShownPart {
  readonly name: string;
  readonly color: string;
  /** Nine numbers for each triangle, in millimetres around the part's centre. */
  readonly corners: Float32Array;
  /** Where the centre stands; Y points up. */
  readonly pos: Vec3;
  /** How its surface takes the light; matt by itself. */
  readonly finish?: { readonly roughness: number; readonly metalness: number };
}

/** Of all parts together, with the gaps between them. Lengths in mm. */
export interface Metrics {
  readonly x: number;
  readonly y: number;
  readonly z: number;
  readonly volumeCm3: number;
  readonly gramsPla: number;
  readonly triangles: number;
}

export function meshMetrics(parts: readonly Pick<ShownPart, "corners" | "pos">[]): Metrics {
  const ends = parts.flatMap(({ corners, pos }) => {
    const { min, max } = extentOf(corners);
    return [...add(min, pos), ...add(max, pos)];
  });
  const [x, y, z] = extentOf(ends).size;
  const volumeCm3 = Math.abs(parts.reduce((sum, { corners }) => sum + volumeInside(corners), 0)) / 1000;
  const triangles = parts.reduce((sum, { corners }) => sum + corners.length / 9, 0);
  return { x, y, z, volumeCm3, gramsPla: volumeCm3 * PLA.density, triangles };
}

/** Slicers have Z up. */
export function printerPositions({ corners, pos: [x, y, z] }: ShownPart): Float32Array<ArrayBuffer> {
  const positions = new Float32Array(corners.length);
  for (let i = 0; i < corners.length; i += 3) {
    positions[i] = corners[i]! + x;
    positions[i + 1] = -(corners[i + 2]! + z);
    positions[i + 2] = corners[i + 1]! + y;
  }
  return positions;
}

export const groupTo3MFParts = (parts: readonly ShownPart[]): ColorMeshPart[] =>
  parts.map((part, i) => ({
    name: part.name || `Dil-${i + 1}`,
    positions: printerPositions(part),
    colors: new Array<string>(part.corners.length / 9).fill(part.color),
  }));
