/**
 * Does something that may be refused, and shows the reason; answers whether it was done. A refusal is a plain error with a
 * message for the person. Anything else is a fault of ours and must show as one.
 */
export function attempt(act: () => void, show: (reason: string) => void): boolean {
  try {
    act();
    return true;
  } catch (error) {
    if (!(error instanceof Error) || error.constructor !== Error) throw error;
    show(error.message);
    return false;
  }
}
