import { solidLibrary } from "../../core/platform/solid-library.ts";
import { answerRequests } from "../../core/platform/worker-answers.ts";
import { buildMesh } from "../mesh-slicing.ts";
import type { AirReport } from "../printing-interface.ts";
import { badStarts } from "./mid-air.ts";
import { firstOverhang } from "./overhangs.ts";

export interface AirRequest {
  readonly parts: readonly Float64Array<ArrayBuffer>[];
  readonly bed: number;
}

answerRequests<AirRequest, AirReport>(async ({ parts, bed }) => {
  const library = await solidLibrary();
  const meshes = parts.map(buildMesh);
  const found = badStarts(library, meshes, bed);
  return { badStarts: found, overhang: found.length ? undefined : firstOverhang(library, meshes, bed) };
});
