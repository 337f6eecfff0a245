/** What waits for the network or computes for long keeps nobody else waiting, and can be stopped. */
import { Refusal, sentenceOf } from "../model/refusal.ts";
import { toast } from "./toast.ts";
import { showUnderWay } from "./under-way.ts";

/**
 * A failure becomes a short message, and gives undefined. `doing` says what goes on: it is shown as long as the
 * work lasts, beside a button that aborts `signal`; whoever pressed it needs no message. `say` tells how far it is.
 *
 * Only the last step, which changes the open project or the screen, belongs into the work queue: `await join(…)`.
 */
export async function attempt<Result>(
  task: (signal: AbortSignal, say: (text: string) => void) => Result | Promise<Result>,
  doing = "",
): Promise<Result | undefined> {
  const stopping = new AbortController();
  const shown = doing ? showUnderWay(doing, () => stopping.abort()) : undefined;
  try {
    return await task(stopping.signal, (text) => shown?.say(text));
  } catch (error) {
    if (!stopping.signal.aborted) toast(sentenceOf(error));
    return undefined;
  } finally {
    shown?.end();
  }
}

/**
 * The same for what is done, or at least begun, at once; returns whether it was. A fault of ours is also reported as one.
 */
export function attemptNow(act: () => unknown, show: (reason: string) => void): boolean {
  const fail = (error: unknown) => {
    show(sentenceOf(error));
    if (!(error instanceof Refusal)) reportError(error);
  };
  try {
    const work = act();
    if (work instanceof Promise) work.catch(fail);
    return true;
  } catch (error) {
    fail(error);
    return false;
  }
}
