/*
 * Writes the front, top and side views as the text of a DXF file. Each view is projected, cleared
 * of repeated and tiny lines and then moved to the right of the one before it. Its lines go on a
 * layer that bears its name, and nothing is scaled.
 */
import type { LineEnds } from "../../core/geometry/surface-topology.ts";
import { bounds2d, seenFrom, type ViewName } from "./drawing.ts";
import type { Silhouette } from "./silhouette.ts";
import { type Line, visibleLines } from "./visible-lines.ts";

const VIEWS: readonly ViewName[] = ["front", "top", "side"];
const GAP = 20;

/** The three views side by side in their true size, as plain lines: that is what lathes, lasers and other CAD read. */
export function drawingDXF(edges: readonly LineEnds[], silhouette?: Silhouette): string {
  // Codes and their values take turns, one to a row, so rows are added in pairs.
  const rows = ["0", "SECTION", "2", "HEADER", "9", "$INSUNITS", "70", "4", "0", "ENDSEC"];
  rows.push("0", "SECTION", "2", "ENTITIES");
  let offset = 0;
  for (const view of VIEWS) {
    const lines = visibleLines(seenFrom(view, edges, silhouette));
    if (!lines.length) continue;
    const { x0, y1, w } = bounds2d(lines);
    const layer = view.toUpperCase();
    // Turns t over, because it grows downwards and y in a DXF upwards. The view's lowest point
    // comes to 0 and its leftmost to the offset: after a front view 5 wide, the next begins at 5 +
    // 20 = 25.
    const point = (s: number, t: number) => [(s - x0 + offset).toFixed(4), (y1 - t).toFixed(4)] as const;
    for (const line of lines) rows.push(...entity(layer, line, point));
    offset += w + GAP;
  }
  rows.push("0", "ENDSEC", "0", "EOF");
  return rows.join("\n");
}

function entity(
  layer: string,
  [s1, t1, s2, t2]: Line,
  point: (s: number, t: number) => readonly [x: string, y: string],
): string[] {
  const [fromX, fromY] = point(s1, t1);
  const [toX, toY] = point(s2, t2);
  return ["0", "LINE", "8", layer, "10", fromX, "20", fromY, "30", "0", "11", toX, "21", toY, "31", "0"];
}
