import { type Zippable, zipSync } from "fflate";
import { answerRequests } from "../../../core/platform/worker-answers.ts";

answerRequests(
  (files: Zippable) => zipSync(files, { level: 6 }),
  (bytes) => [bytes.buffer],
);
