/*
 * Answers a request with the bytes that `write3MF` builds, and names their buffer for transfer to
 * spare a copy.
 */
import { answerRequests } from "../core/platform/worker-answers.ts";
import { write3MF } from "./color-3mf.ts";
import type { ColorMeshPart } from "./exchange-interface.ts";

export interface Color3mfRequest {
  readonly parts: readonly ColorMeshPart[];
  readonly name: string;
}

answerRequests(
  ({ parts, name }: Color3mfRequest) => write3MF(parts, name),
  (bytes) => [bytes.buffer],
);
