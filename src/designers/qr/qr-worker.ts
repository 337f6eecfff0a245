/*
 * Builds QR models for requests that reach a worker, turning failures into one message for the
 * user.
 */
import { Refusal } from "../../core/model/refusal.ts";
import { solidLibrary } from "../../core/platform/solid-library.ts";
import { answerRequests } from "../../core/platform/worker-answers.ts";
import { buildQrModel, type QrModelRequest, type QrModelResult } from "./qr-model.ts";

answerRequests(build, ({ parts }) => parts.map(({ positions }) => positions.buffer));

async function build(request: QrModelRequest): Promise<QrModelResult> {
  try {
    // The library is awaited inside the try, so failing to load it ends in the same Refusal.
    return buildQrModel(await solidLibrary(), request);
  } catch (cause) {
    // The library speaks to programmers.
    throw new Refusal("Nelze vytvořit 3D QR model.", { cause });
  }
}
