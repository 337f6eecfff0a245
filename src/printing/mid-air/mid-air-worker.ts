import { solidLibrary } from "../../core/platform/solid-library.ts";
import { answerRequests } from "../../core/platform/worker-answers.ts";
import type { BadStart } from "../printing-interface.ts";
import { badStarts } from "./mid-air.ts";

export interface AirRequest {
  readonly parts: readonly Float64Array<ArrayBuffer>[];
  readonly bed: number;
}

answerRequests<AirRequest, BadStart[]>(async ({ parts, bed }) => badStarts(await solidLibrary(), parts, bed));
