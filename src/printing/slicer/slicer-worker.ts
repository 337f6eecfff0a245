import { solidLibrary } from "../../core/geometry/solid-library.ts";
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
    // A refusal is a plain error. All others are faults, such as a lack of memory, in words that help nobody.
    if (error instanceof Error && error.name === "Error") throw error;
    throw new Error("Slicování se nepodařilo.");
  }
});
