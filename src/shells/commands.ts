/**
 * The shells own no editing logic: whatever they offer presses a button that is on the page already, also a hidden one, or
 * raises a page event. So a command can tell whether its tool is there, and one without a tool is not shown.
 */
import { isAnswered, type PlainEvent, raise } from "../core/platform/page-events.ts";

export interface Command {
  exists(): boolean;
  run(): void;
}

type Target = string | Element | null | undefined;
const find = (target: Target) => (typeof target === "string" ? document.querySelector(target) : target);

/** Clicks the control, unless it is missing or disabled; answers whether it did. */
export function press(target: Target): boolean {
  const control = find(target);
  if (!(control instanceof HTMLElement) || control.matches(":disabled")) return false;
  control.click();
  return true;
}

/** Presses the first of these controls that is there. */
export const pressing = (selector: string): Command => ({
  exists: () => find(selector) !== null,
  run: () => void press(selector),
});

export const raising = (event: PlainEvent): Command => ({
  exists: () => isAnswered(event),
  run: () => raise(event),
});

/** A command of the shells themselves, which needs the control `tool` or, without one, nothing. */
export const doing = (run: () => void, tool?: string): Command => ({
  exists: () => !tool || find(tool) !== null,
  run,
});

/** The keys for deleting and copying mean all ticked parts while several are ticked; whoever shows them does the same. */
export const forTicked = (several: string, one: string): Command => ({
  exists: () => find(one) !== null,
  run() {
    const all = document.getElementById(several);
    press(all && !all.closest("[hidden]") ? all : `#${one}`);
  },
});
