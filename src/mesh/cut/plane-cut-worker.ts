import { solidLibrary } from "../../core/geometry/solid-library.ts";
import { answerRequests } from "../../core/platform/worker-answers.ts";
import { withMessage } from "../refusals.ts";
import { type PlaneCutRequest, splitBody } from "./split-body.ts";

answerRequests(async (request: PlaneCutRequest) => {
  const lib = await solidLibrary();
  return withMessage("Řez se nezdařil.", () => splitBody(lib, request));
});
