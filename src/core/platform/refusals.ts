import { Refusal } from "../model/refusal.ts";

/**
 * Does something that may be refused, and shows the reason; answers whether it was done. Anything else is a fault of ours and must show as one.
 */
export function attempt(act: () => void, show: (reason: string) => void): boolean {
  try {
    act();
    return true;
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    show(error.message);
    return false;
  }
}
