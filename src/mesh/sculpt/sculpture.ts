/** A surface that is being sculpted, with its way back, and what is stored of it. */
import type { BufferGeometry } from "three";
import { indexedGeometry, type SculptArrays, sculptArrays } from "../../core/geometry/sculpt-geometry.ts";
import { createStrokeUndo, type StrokeUndo } from "./stroke-undo.ts";

/** A surface as it was at some moment: strokes move its vertices, and a cut gives it others. */
export interface Shape {
  readonly geometry: BufferGeometry;
  readonly positions: Float32Array;
}

export interface Sculpture {
  readonly geometry: BufferGeometry;
  readonly strokes: StrokeUndo<Shape>;
}

export const packedSculpture = {
  pack({ geometry }: Sculpture): Pick<SculptArrays, "position" | "index"> {
    const { position, index } = sculptArrays(geometry);
    return { position, index };
  },
  unpack(arrays: Pick<SculptArrays, "position" | "index">): Sculpture {
    const strokes = createStrokeUndo<Shape>();
    strokes.restart();
    return { geometry: indexedGeometry(arrays), strokes };
  },
};
