/** The serial work queue: what a person starts runs one after the other, in the order of the clicks. */
import { sentenceOf } from "../model/refusal.ts";
import { toast } from "./toast.ts";

type Task<Result> = () => Result | Promise<Result>;
type Run = <Result>(task: Task<Result>) => Promise<Result | undefined>;

export function createWorkQueue(report: (message: string) => void) {
  let tail: Promise<unknown> = Promise.resolve();

  /** Waits its turn like `run`, but a failure is the caller's to show. */
  function join<Result>(task: Task<Result>): Promise<Result> {
    const turn = tail.then(task);
    tail = turn.catch(() => {});
    return turn;
  }

  /**
   * Settles after the task and never fails: a failure is shown here, and gives undefined. A task must not wait for
   * `run` itself, or it waits for its own end.
   */
  const run: Run = (task) => {
    const turn = tail.then(task).catch((error) => {
      report(sentenceOf(error, "Operace se nezdařila."));
      return undefined;
    });
    tail = turn;
    return turn;
  };

  return { run, join };
}

export const { run, join } = createWorkQueue(toast);
