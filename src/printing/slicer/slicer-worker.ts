import { solidLibrary } from "../../core/geometry/solid-library.ts";
import { answerRequests } from "../../core/platform/worker-answers.ts";
import type { SliceOptions, SliceResult } from "../printing-interface.ts";
import { sliceMeshesToGcode } from "./slicer.ts";

export interface SliceRequest {
  readonly triangles: Float32Array<ArrayBuffer>;
  readonly options: SliceOptions | undefined;
}

answerRequests<SliceRequest, SliceResult>(async ({ triangles, options }, onProgress) =>
  sliceMeshesToGcode(await solidLibrary(), triangles, options, onProgress),
);
