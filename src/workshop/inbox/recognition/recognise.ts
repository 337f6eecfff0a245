import type { Currency } from "../../../core/model/money.ts";
import { createWorkerClient } from "../../../core/platform/worker-requests.ts";
import { classifyIncomingText, type IncomingClassification } from "./incoming-text.ts";

export interface RecognitionRequest {
  readonly text: string;
  readonly fileName?: string | undefined;
  readonly currency: Currency;
}

/** A longer text, such as a shop's whole price list, would hold the page up. */
const SHORT_TEXT = 20_000;

const worker = createWorkerClient<RecognitionRequest, IncomingClassification>(
  () => new Worker(new URL("./recognition-worker.ts", import.meta.url), { type: "module", name: "recognition" }),
  "Soubor se nepodařilo zpracovat.",
  { rest: 0 },
);

export const recognise = async (request: RecognitionRequest): Promise<IncomingClassification> =>
  request.text.length > SHORT_TEXT
    ? worker.ask(request)
    : classifyIncomingText(request.text, request.fileName, request.currency);
