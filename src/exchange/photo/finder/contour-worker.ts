import { loadOpenCV } from "@opencvjs/web";
import { Refusal, refusalOf } from "../../../core/model/refusal.ts";
import { answerRequests } from "../../../core/platform/worker-answers.ts";
import { findOutline } from "./contour.ts";
import type { ContourRequest } from "./contour-request.ts";

const library = loadOpenCV().catch(() => {
  throw new Refusal("Rozpoznávání obrazu OpenCV není dostupné.");
});

answerRequests(async (request: ContourRequest, progress) => {
  const cv = await library;
  progress("working");
  try {
    return findOutline(cv, request);
  } catch (error) {
    throw refusalOf(error, "Obrys se nepodařilo vypočítat. Oprav označení dílu a pozadí.");
  }
});
