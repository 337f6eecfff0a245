import { refusalOf } from "../../core/model/refusal.ts";
import { solidLibrary } from "../../core/platform/solid-library.ts";
import { answerRequests } from "../../core/platform/worker-answers.ts";
import { cutMeshHole, type MeshHoleRequest } from "./mesh-hole.ts";

answerRequests(async (request: MeshHoleRequest) => {
  const lib = await solidLibrary();
  try {
    return cutMeshHole(lib, request);
  } catch (error) {
    throw refusalOf(error, "V síti se nepodařilo vytvořit díru.");
  }
});
