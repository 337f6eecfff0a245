/*
 * Answers the page's CAD requests in the worker, through one service.
 */
import { answerRequests } from "../core/platform/worker-answers.ts";
import { createCadService } from "./kernel/cad-service.ts";

answerRequests(createCadService());
