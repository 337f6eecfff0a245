/*
 * Answers each request with parsed STL, naming its coordinate buffer for transfer.
 */
import { answerRequests } from "../../core/platform/worker-answers.ts";
import { parseSTL } from "./stl.ts";

answerRequests(parseSTL, ({ coordinates }) => [coordinates.buffer]);
