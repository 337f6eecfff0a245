/*
 * Turns the recipe of each request into a preview mesh and names the mesh's two buffers beside the
 * result.
 */
import { solidLibrary } from "../core/platform/solid-library.ts";
import { answerRequests } from "../core/platform/worker-answers.ts";
import type { CsgRequest } from "./cad-interface.ts";
import { previewMesh } from "./mesh-csg.ts";

answerRequests(
  async ({ root, options }: CsgRequest) => previewMesh(await solidLibrary(), root, options),
  ({ mesh }) => [mesh.vertices.buffer, mesh.triangles.buffer],
);
