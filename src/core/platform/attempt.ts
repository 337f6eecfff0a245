/** What waits for the network or computes for long keeps nobody else waiting, and can be stopped. */
import { Refusal, sentenceOf } from "../model/refusal.ts";
import { toast } from "./toast.ts";
import { showUnderWay } from "./under-way.ts";

/**
 * A failure becomes a short message, and gives undefined. `doing` says what goes on: it is shown as long as the
 * work lasts, beside a button that aborts `signal`; whoever pressed it needs no message.
 *
 * Only the last step, which changes the open project or the screen, belongs into the work queue: `await join(…)`.
 */
export async function attempt<Result>(
  task: (signal: AbortSignal) => Result | Promise<Result>,
  doing = "",
): Promise<Result | undefined> {
  const stopping = new AbortController();
  const ended = doing ? showUnderWay(doing, () => stopping.abort()) : undefined;
  try {
    return await task(stopping.signal);
  } catch (error) {
    if (!stopping.signal.aborted) toast(sentenceOf(error));
    return undefined;
  } finally {
    ended?.();
  }
}

/** The same for what is done at once; returns whether it was. A fault of ours is also reported as one. */
export function attemptNow(act: () => void, show: (reason: string) => void): boolean {
  try {
    act();
    return true;
  } catch (error) {
    show(sentenceOf(error));
    if (!(error instanceof Refusal)) reportError(error);
    return false;
  }
}
