import { solidLibrary } from "../../core/geometry/solid-library.ts";
import { refusalOf } from "../../core/model/refusal.ts";
import { answerRequests } from "../../core/platform/worker-answers.ts";
import { type PlaneCutRequest, splitBody } from "./split-body.ts";

answerRequests(async (request: PlaneCutRequest) => {
  const lib = await solidLibrary();
  try {
    return splitBody(lib, request);
  } catch (error) {
    throw refusalOf(error, "Řez se nezdařil.");
  }
});
