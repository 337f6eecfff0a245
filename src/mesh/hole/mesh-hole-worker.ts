import { refusing } from "../../core/model/refusal.ts";
import { solidLibrary } from "../../core/platform/solid-library.ts";
import { answerRequests } from "../../core/platform/worker-answers.ts";
import { cutMeshHole, type MeshHoleRequest } from "./mesh-hole.ts";

const drill = async (request: MeshHoleRequest) => cutMeshHole(await solidLibrary(), request);
answerRequests(refusing("V síti se nepodařilo vytvořit díru.", drill));
