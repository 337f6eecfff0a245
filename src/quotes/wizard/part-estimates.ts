/** Estimates the parts of the model one after the other, in the background. */
import { rounded } from "../../core/model/numbers.ts";
import type { FullEditor } from "../../editor/editor-interface.ts";
import type { EstimateInWorker, EstimateProfile } from "../../printing/printing-interface.ts";
import type { PartEstimate } from "./quote-lines.ts";

export interface PartToEstimate {
  readonly id: string;
  readonly profile: EstimateProfile;
}

export interface EstimateWatch {
  /** Gets the part's place in the list, counted from 0, and the share of it that is done. */
  onProgress(part: number, share: number): void;
  onPart(id: string, estimate: PartEstimate): void;
  /** Ends the work when it is aborted. */
  readonly signal: AbortSignal;
}

/** The page stays responsive between two parts. */
const BREATH_MS = 30;
const BUSY_POLL_MS = 250;
const BUSY_POLLS = 480;
/** What the editor says while a part's exact geometry is on its way. */
const LOADING = /načtení přesné geometrie/;
const LOADING_POLL_MS = 1500;
const LOADING_POLLS = 60;

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

export async function estimateParts(
  editor: Pick<FullEditor, "isBusy" | "printTriangles">,
  estimate: EstimateInWorker,
  parts: readonly PartToEstimate[],
  { onProgress, onPart, signal }: EstimateWatch,
): Promise<void> {
  for (const [place, { id, profile }] of parts.entries()) {
    await pause(BREATH_MS);
    try {
      const triangles = await trianglesOf(editor, id, signal);
      if (signal.aborted) return;
      const { grams, seconds } = await estimate(triangles, profile, (share) => onProgress(place, share), signal);
      if (!signal.aborted) onPart(id, { grams: rounded(grams, 1), hours: seconds / 3600 });
    } catch (error) {
      if (!signal.aborted) onPart(id, { grams: 0, hours: 0, error: (error as Error).message });
    }
    if (signal.aborted) return;
  }
}

async function trianglesOf(editor: Pick<FullEditor, "isBusy" | "printTriangles">, id: string, signal: AbortSignal) {
  for (let refusals = 1; ; refusals++) {
    for (let polls = 0; polls < BUSY_POLLS && editor.isBusy() && !signal.aborted; polls++) await pause(BUSY_POLL_MS);
    try {
      return editor.printTriangles(id);
    } catch (error) {
      const isLoading = error instanceof Error && LOADING.test(error.message);
      if (signal.aborted || !isLoading || refusals === LOADING_POLLS) throw error;
      await pause(LOADING_POLL_MS);
    }
  }
}
