import { answerRequests } from "../../core/platform/worker-answers.ts";
import { createSyncWork, type SyncWork } from "./sync-work.ts";

/** One step of the work with its argument. */
export type SyncStep = {
  [Name in keyof SyncWork]: { step: Name; argument: Parameters<SyncWork[Name]>[0] };
}[keyof SyncWork];

const work = createSyncWork();
answerRequests(({ step, argument }: SyncStep) => (work[step] as (argument: unknown) => Promise<unknown>)(argument));
