/** What other rooms may know of the files that leave the app: types only. The composition root hands them the functions. */
import type { Mesh } from "three";
import type { Material } from "../core/model/types.ts";

export type { SketchOutline } from "./outline/sketch-outline.ts";

/** A coloured mesh for slicers. */
export interface ColorMeshPart {
  readonly name: string;
  /** Nine numbers for each triangle: millimetres with Z up. */
  readonly positions: Float32Array<ArrayBuffer> | Float64Array<ArrayBuffer>;
  /** One colour for each triangle, as `#rrggbb`. */
  readonly colors: readonly string[];
}

/** A displayed mesh for 3D engines, taken as it stands in its scene. */
export interface GlbEntry {
  readonly name: string;
  readonly color: string;
  readonly material?: Material | undefined;
  readonly mesh: Mesh;
}

export interface GlbOptions {
  /** File units for a millimetre. */
  readonly scale?: number;
  /** The longest horizontal side becomes 1, and the origin lies in the middle of the model's underside. */
  readonly game?: boolean;
}

export interface FileWriters {
  /** Takes the positions of the parts over: their arrays are empty afterwards. */
  export3MF(parts: readonly ColorMeshPart[], name: string): Promise<Uint8Array<ArrayBuffer>>;
  exportMeshesToGLB(entries: readonly GlbEntry[], options?: GlbOptions): Uint8Array<ArrayBuffer>;
}
