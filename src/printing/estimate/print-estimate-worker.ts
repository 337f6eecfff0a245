import { solidLibrary } from "../../core/platform/solid-library.ts";
import { answerRequests } from "../../core/platform/worker-answers.ts";
import type { EstimateProfile, EstimateResult } from "../printing-interface.ts";
import { estimatePrint } from "./print-estimate.ts";

export interface EstimateRequest {
  readonly triangles: Float32Array<ArrayBuffer>;
  readonly profile: EstimateProfile;
}

answerRequests<EstimateRequest, EstimateResult>(async ({ triangles, profile }, onProgress) =>
  estimatePrint(await solidLibrary(), triangles, profile, { onProgress }),
);
