/** Estimates the parts of the model one after the other, in the background. */
import { rounded } from "../../core/model/numbers.ts";
import { sentenceOf } from "../../core/model/refusal.ts";
import type { FullEditor } from "../../editor/editor-interface.ts";
import type { EstimateInWorker, EstimateProfile } from "../../printing/printing-interface.ts";
import type { PartEstimate } from "./quote-lines.ts";

interface PartToEstimate {
  readonly id: string;
  readonly profile: EstimateProfile;
}

interface EstimateWatch {
  /** Gets the part's place in the list, counted from 0, and the share of it that is done. */
  onProgress(part: number, share: number): void;
  onPart(id: string, estimate: PartEstimate): void;
  /** Ends the work when it is aborted. */
  readonly signal: AbortSignal;
}

/** The page stays responsive between two parts. */
const BREATH_MS = 30;
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

export async function estimateParts(
  editor: Pick<FullEditor, "printTriangles" | "whenReady">,
  estimate: EstimateInWorker,
  parts: readonly PartToEstimate[],
  { onProgress, onPart, signal }: EstimateWatch,
): Promise<void> {
  for (const [place, { id, profile }] of parts.entries()) {
    await pause(BREATH_MS);
    try {
      await editor.whenReady(signal);
      if (signal.aborted) return;
      const { grams, seconds } = await estimate(
        editor.printTriangles(id),
        profile,
        (share) => onProgress(place, share),
        signal,
      );
      if (!signal.aborted) onPart(id, { grams: rounded(grams, 1), hours: seconds / 3600 });
    } catch (error) {
      if (!signal.aborted) onPart(id, { grams: 0, hours: 0, error: sentenceOf(error) });
    }
    if (signal.aborted) return;
  }
}
