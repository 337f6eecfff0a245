/**
 * The named events by which features reach one another. The module that answers an event declares its name and detail:
 *
 *     declare module "../core/platform/page-events.ts" {
 *       interface PageEvents { "trelmo:loft": undefined }
 *     }
 */
// biome-ignore lint/suspicious/noEmptyInterface: every feature adds its own events.
export interface PageEvents {}

type PageEvent = keyof PageEvents & string;

type DetailArgument<Name extends PageEvent> = undefined extends PageEvents[Name]
  ? [detail?: PageEvents[Name]]
  : [detail: PageEvents[Name]];

const listening = new Map<string, number>();

/** Names with a colon are raised on the document, the others (data changes, calls of the host app) on the window. */
const target = (name: string): EventTarget => (name.includes(":") ? document : window);

/** Calls `act` whenever the event is raised, until the returned function is called. */
export function on<Name extends PageEvent>(name: Name, act: (detail: PageEvents[Name]) => void): () => void {
  const listener = (event: Event) => act((event as CustomEvent<PageEvents[Name]>).detail);
  target(name).addEventListener(name, listener);
  listening.set(name, (listening.get(name) ?? 0) + 1);
  return () => {
    target(name).removeEventListener(name, listener);
    listening.set(name, (listening.get(name) ?? 1) - 1);
  };
}

export function raise<Name extends PageEvent>(name: Name, ...[detail]: DetailArgument<Name>): void {
  target(name).dispatchEvent(new CustomEvent(name, { detail: detail ?? null }));
}

/** Nobody else hears of this event, not even the browser. */
export function drop(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

/** Whether anybody would answer; a command whose tool isn't there is not shown. */
export const isAnswered = (name: PageEvent): boolean => (listening.get(name) ?? 0) > 0;
