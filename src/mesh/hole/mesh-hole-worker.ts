import { solidLibrary } from "../../core/geometry/solid-library.ts";
import { answerRequests } from "../../core/platform/worker-answers.ts";
import { withMessage } from "../refusals.ts";
import { cutMeshHole, type MeshHoleRequest } from "./mesh-hole.ts";

answerRequests(async (request: MeshHoleRequest) => {
  const lib = await solidLibrary();
  return withMessage("V síti se nepodařilo vytvořit díru.", () => cutMeshHole(lib, request));
});
