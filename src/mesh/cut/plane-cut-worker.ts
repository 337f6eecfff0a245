import { refusalOf } from "../../core/model/refusal.ts";
import { solidLibrary } from "../../core/platform/solid-library.ts";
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
