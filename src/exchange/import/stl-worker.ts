import { decodePositions } from "../../core/model/mesh-data.ts";
import { answerRequests } from "../../core/platform/worker-answers.ts";
import { type ParsedStl, parseSTL } from "./stl.ts";

export interface ReadStl {
  readonly parsed: ParsedStl;
  /** What its mesh says, in numbers. */
  readonly positions: Float32Array<ArrayBuffer>;
}

answerRequests(
  (file: ArrayBuffer): ReadStl => {
    const parsed = parseSTL(file);
    return { parsed, positions: decodePositions(parsed.mesh).slice() };
  },
  ({ positions }) => [positions.buffer],
);
