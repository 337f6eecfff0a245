/** Lists of the workshop's records. Only what has changed is drawn anew, so a long list stays as it is under the finger. */
import type { StockRecord } from "../core/model/workshop-records.ts";
import { byId, make } from "../core/platform/elements.ts";

/** Whether the screen and the tab around it are open. */
export const isOpen = (place: Element): boolean => !place.closest("[data-screen][hidden], [data-print-panel][hidden]");

/** An element that shows a record and acts on it. */
export function recordElement(tag: "article" | "button", className: string, { id, _mod }: StockRecord): HTMLElement {
  const element = make(tag, className);
  element.dataset.id = String(id);
  // With every change of the record, also one that isn't seen here, a new element takes over.
  element.dataset.mod = String(_mod);
  return element;
}

/** So many cards fill any window. */
const FIRST_SIGHT = 12;

/** Shows or takes away what cards have only near the window. */
const controls = new WeakMap<Element, { isThere: boolean; show(isNear: boolean): void }>();

/**
 * Gives a card its controls while it is near the window. The browser looks through all fields of the page whenever one of them
 * changes, so a thousand cards must not bring theirs along. Their texts are always there, and can be searched.
 */
export function addNearWindow(card: HTMLElement, build: () => HTMLElement): void {
  let part: HTMLElement | undefined;
  const state = {
    isThere: false,
    show(isNear: boolean) {
      // Put in its place again it would lose the keyboard.
      if (isNear === state.isThere) return;
      state.isThere = isNear;
      part ??= build();
      if (isNear) card.append(part);
      else part.remove();
    },
  };
  controls.set(card, state);
  card.addEventListener("contentvisibilityautostatechange", (event) => {
    state.show(!(event as ContentVisibilityAutoStateChangeEvent).skipped);
  });
  // Not every browser tells.
  if (!("ContentVisibilityAutoStateChangeEvent" in window)) state.show(true);
}

/** How the elements looked when they were made: a translation may have changed them since. */
const looks = new WeakMap<Element, string>();

/** What each list has drawn so far, as long as `besides` stays the same. */
const drawn = new WeakMap<Element, { besides: unknown; elements: WeakMap<StockRecord, HTMLElement> }>();

/**
 * Makes a list show these records. `draw` makes the element of a record that is new or changed; all are made anew when
 * `besides` is another object, which holds what else the elements show. Those that look the same stay, and the keyboard on
 * the control that it was on. On a hidden screen or tab nothing is drawn.
 */
export function redraw<Row extends StockRecord>(
  id: string,
  rows: readonly Row[],
  draw: (row: Row) => HTMLElement,
  besides?: unknown,
): void {
  const list = byId(id);
  if (!isOpen(list)) return;
  const held = list.contains(document.activeElement) ? document.activeElement : null;
  const holder = held?.closest<HTMLElement>("[data-id]");
  const place = holder ? controlsOf(holder).indexOf(held as HTMLElement) : -1;

  const before = drawn.get(list);
  const elements = (before?.besides === besides && before?.elements) || new WeakMap<StockRecord, HTMLElement>();
  drawn.set(list, { besides, elements });
  const shown = new Map([...list.children].map((element) => [looks.get(element), element as HTMLElement]));
  const next = rows.map((row) => {
    const known = elements.get(row);
    if (known) return known;
    const fresh = draw(row);
    const look = fresh.outerHTML;
    const element = shown.get(look) ?? fresh;
    looks.set(element, look);
    elements.set(row, element);
    return element;
  });
  const kept = new Set<Element>(next);
  const present = [...list.children];
  // What comes in the place of a card in sight is complete at once, and so is what is shown first.
  const isNear = (index: number) => (present[index] ? controls.get(present[index])?.isThere : index < FIRST_SIGHT);
  for (const [index, element] of next.entries()) {
    if (isNear(index)) controls.get(element)?.show(true);
  }
  for (const element of present) if (!kept.has(element)) element.remove();
  let behind = list.firstElementChild;
  for (const element of next) {
    if (behind === element) behind = behind.nextElementSibling;
    else list.insertBefore(element, behind);
  }

  const successor = holder?.isConnected === false && next.find(({ dataset }) => dataset.id === holder.dataset.id);
  if (successor) controlsOf(successor)[place]?.focus();
}

const controlsOf = (element: HTMLElement): HTMLElement[] => [
  element,
  ...element.querySelectorAll<HTMLElement>("button, input, select"),
];
