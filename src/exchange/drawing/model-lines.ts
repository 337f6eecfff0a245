import { type LineEnds, seamsOf, sharpEdges } from "../../core/geometry/surface-topology.ts";
import type { DrawingPart } from "../../editor/editor-interface.ts";
import { type Silhouette, silhouetteOf } from "./silhouette.ts";

/** Corners of world coordinates meet when they agree to this. */
const WELD = 1e-4;
/** Where a surface bends by so many degrees, it has an edge. */
const SHARP = 25;
/** With more no further part is added: nobody could read the sheet. */
const MAX_EDGES = 80_000;

interface ModelLines {
  readonly edges: readonly LineEnds[];
  readonly silhouette: Silhouette;
}

/** Everything of a model that a drawing shows as lines. */
export function modelLines(parts: readonly DrawingPart[]): ModelLines {
  const edges: LineEnds[] = [];
  const silhouettes: Silhouette[] = [];
  for (const { corners, edges: own } of parts) {
    const seams = seamsOf(corners, WELD);
    silhouettes.push(silhouetteOf(seams));
    for (const edge of own ? linesIn(own) : sharpEdges(seams, SHARP)) edges.push(edge);
    if (edges.length > MAX_EDGES) break;
  }
  return { edges, silhouette: (direction) => silhouettes.flatMap((lines) => lines(direction)) };
}

const linesIn = (list: Float64Array) =>
  Array.from({ length: list.length / 6 }, (_, line): LineEnds => {
    const [x1 = 0, y1 = 0, z1 = 0, x2 = 0, y2 = 0, z2 = 0] = list.subarray(line * 6, line * 6 + 6);
    return [x1, y1, z1, x2, y2, z2];
  });
