/** Our own refusals are plain errors, written for the person; whatever else fails is told in the given words. */
export function withMessage<T>(message: string, act: () => T): T {
  try {
    return act();
  } catch (error) {
    throw error instanceof Error && error.constructor === Error ? error : new Error(message, { cause: error });
  }
}
