import { loadOpenCV } from "@opencvjs/web";
import { Refusal, refusing } from "../../../core/model/refusal.ts";
import { answerRequests } from "../../../core/platform/worker-answers.ts";
import { findOutline } from "./contour.ts";
import type { ContourRequest } from "./contour-request.ts";

const library = loadOpenCV().catch(() => {
  throw new Refusal("Rozpoznávání obrazu OpenCV není dostupné.");
});

async function find(request: ContourRequest, progress: (stage: string) => void) {
  const cv = await library;
  progress("working");
  return findOutline(cv, request);
}
answerRequests(refusing("Obrys se nepodařilo vypočítat. Oprav označení dílu a pozadí.", find));
