/*
 * Answers each slicing request from its triangles and options: it waits for the solid library,
 * then runs the slicer, which reports progress as it goes. A failure of either step leaves through
 * refusalOf with a Czech message.
 */
import { refusalOf } from "../../core/model/refusal.ts";
import { solidLibrary } from "../../core/platform/solid-library.ts";
import { answerRequests } from "../../core/platform/worker-answers.ts";
import type { SliceOptions, SliceResult } from "../printing-interface.ts";
import { sliceMeshesToGcode } from "./slicer.ts";

export interface SliceRequest {
  readonly triangles: Float32Array<ArrayBuffer>;
  readonly options: SliceOptions | undefined;
}

answerRequests<SliceRequest, SliceResult>(async ({ triangles, options }, onProgress) => {
  try {
    return sliceMeshesToGcode(await solidLibrary(), triangles, options, onProgress);
  } catch (error) {
    throw refusalOf(error, "Slicování se nepodařilo.");
  }
});
