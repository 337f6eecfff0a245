/** The one kind of error whose words are written for the person. Whatever else fails is a fault, ours or a library's. */

/** For those who decide by it what happens next. */
export type RefusalReason =
  | "impossible-shape"
  | "not-loaded"
  | "stopped"
  | "unknown-account"
  | "stands-still"
  /** Somebody else has written meanwhile. */
  | "stale";

export interface RefusalOptions extends ErrorOptions {
  readonly reason?: RefusalReason | undefined;
  /** The number of the step of a part that stands in the way. */
  readonly step?: number | undefined;
}

export class Refusal extends Error {
  override readonly name = "Refusal";
  readonly reason: RefusalReason | undefined;
  readonly step: number | undefined;

  constructor(message: string, { reason, step, ...options }: RefusalOptions = {}) {
    super(message, options);
    this.reason = reason;
    this.step = step;
  }
}

/** A refusal as it is; for any other error one in the given words. */
export const refusalOf = (error: unknown, otherwise: string, options?: RefusalOptions): Refusal =>
  error instanceof Refusal ? error : new Refusal(otherwise, { ...options, cause: error });

/** The same work, of which every failure is a refusal. */
export const refusing =
  <Given extends readonly unknown[], Answer>(otherwise: string, act: (...given: Given) => Promise<Answer>) =>
  (...given: Given): Promise<Answer> =>
    act(...given).catch((error) => {
      throw refusalOf(error, otherwise);
    });

/** What the person reads about a failure. What a foreign error says is kept for the problem report. */
export function sentenceOf(error: unknown, otherwise = "Operace se nezdařila."): string {
  if (error instanceof Refusal) return error.message;
  console.error(error);
  return otherwise;
}

/** Whether a database failed because the browser has taken it away, or couldn't say why: it may have lost them all. */
export const isLost = (error: unknown): boolean =>
  error instanceof Error && (/^(Unknown|InvalidState)Error$/.test(error.name) || isLost(error.cause));

/** An error on its way between a worker and the page, which would lose its class. */
export interface SentError {
  readonly message: string;
  readonly isRefusal: boolean;
  readonly isLost: boolean;
  readonly reason?: RefusalReason | undefined;
  readonly step?: number | undefined;
}

export const sentError = (error: unknown): SentError => ({
  isLost: isLost(error),
  ...(error instanceof Refusal
    ? { message: error.message, isRefusal: true, reason: error.reason, step: error.step }
    : { message: String(error), isRefusal: false }),
});

export function receivedError({ message, isRefusal, isLost, reason, step }: SentError): Error {
  const cause = isLost ? new DOMException("", "UnknownError") : undefined;
  return isRefusal ? new Refusal(message, { reason, step, cause }) : new Error(message, { cause });
}
