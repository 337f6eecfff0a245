/*
 * Answers cutting requests in a worker: each waits for the solid library before the synchronous
 * split runs on it.
 */
import { refusing } from "../../core/model/refusal.ts";
import { solidLibrary } from "../../core/platform/solid-library.ts";
import { answerRequests } from "../../core/platform/worker-answers.ts";
import { type PlaneCutRequest, splitBody } from "./split-body.ts";

const split = async (request: PlaneCutRequest) => splitBody(await solidLibrary(), request);
answerRequests(refusing("Řez se nezdařil.", split));
