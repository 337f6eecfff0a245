import { loadOpenCV } from "@opencvjs/web";
import { answerRequests } from "../../../core/platform/worker-answers.ts";
import { findOutline } from "./contour.ts";
import type { ContourRequest } from "./contour-request.ts";

const library = loadOpenCV().catch(() => {
  throw new Error("Rozpoznávání obrazu OpenCV není dostupné.");
});

const CZECH = /[áčďéěíňóřšťúůýž]/i;

answerRequests(async (request: ContourRequest, progress) => {
  const cv = await library;
  progress("working");
  try {
    return findOutline(cv, request);
  } catch (error) {
    // The library's own failures are numbers, or sentences that nobody here can use.
    if (error instanceof Error && CZECH.test(error.message)) throw error;
    throw new Error("Obrys se nepodařilo vypočítat. Oprav označení dílu a pozadí.");
  }
});
