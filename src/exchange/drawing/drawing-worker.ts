/*
 * Answers a drawing request with both files. The edges and the silhouette are found once and serve
 * the sheet, which is laid out to scale, as well as the DXF, which is not.
 */
import { answerRequests } from "../../core/platform/worker-answers.ts";
import type { DrawingPart } from "../../editor/editor-interface.ts";
import { layoutDrawing } from "./drawing.ts";
import { drawingDXF } from "./drawing-dxf.ts";
import { drawingSVG } from "./drawing-svg.ts";
import { modelLines } from "./model-lines.ts";

export interface DrawingRequest {
  readonly parts: readonly DrawingPart[];
  readonly title: string;
}

export interface DrawingFiles {
  readonly svg: string;
  readonly dxf: string;
}

answerRequests(({ parts, title }: DrawingRequest): DrawingFiles => {
  const { edges, silhouette } = modelLines(parts);
  // Only the title is passed on, so the author and the date take their defaults.
  return { svg: drawingSVG(layoutDrawing(edges, silhouette), { title }), dxf: drawingDXF(edges, silhouette) };
});
