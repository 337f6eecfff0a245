import { answerRequests } from "../../../core/platform/worker-answers.ts";
import { classifyIncomingText } from "./incoming-text.ts";
import type { RecognitionRequest } from "./recognise.ts";

answerRequests(({ text, fileName, currency }: RecognitionRequest) => classifyIncomingText(text, fileName, currency));
