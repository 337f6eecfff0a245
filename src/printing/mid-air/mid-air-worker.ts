import { solidLibrary } from "../../core/platform/solid-library.ts";
import { answerRequests } from "../../core/platform/worker-answers.ts";
import { buildMesh } from "../mesh-slicing.ts";
import type { BadStart, Overhangs } from "../printing-interface.ts";
import { badStarts } from "./mid-air.ts";
import { overhangsOf } from "./overhangs.ts";

export interface AirRequest {
  readonly parts: readonly Float64Array<ArrayBuffer>[];
  readonly bed: number;
}

export interface AirReport {
  readonly badStarts: readonly BadStart[];
  /** Not looked for where parts can't even be begun. */
  readonly overhangs: Overhangs | undefined;
}

answerRequests<AirRequest, AirReport>(async ({ parts, bed }) => {
  const library = await solidLibrary();
  const meshes = parts.map(buildMesh);
  const found = badStarts(library, meshes, bed);
  return { badStarts: found, overhangs: found.length ? undefined : overhangsOf(library, meshes, bed) };
});
