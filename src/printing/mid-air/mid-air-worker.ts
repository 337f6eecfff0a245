import { solidLibrary } from "../../core/platform/solid-library.ts";
import { answerRequests } from "../../core/platform/worker-answers.ts";
import type { AirStart } from "../printing-interface.ts";
import { partsInAir } from "./mid-air.ts";

export interface AirRequest {
  readonly parts: readonly Float64Array<ArrayBuffer>[];
  readonly bed: number;
}

answerRequests<AirRequest, AirStart[]>(async ({ parts, bed }) => partsInAir(await solidLibrary(), parts, bed));
