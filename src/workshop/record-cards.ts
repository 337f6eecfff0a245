/** Lists of the workshop's records. Only what has changed is drawn anew, so a long list stays as it is under the finger. */
import { hashRecord } from "../core/model/record-hash.ts";
import type { StockRecord } from "../core/model/workshop-records.ts";
import { byId, make } from "../core/platform/elements.ts";

/** Whether the screen and the tab around it are open. */
export const isOpen = (place: Element): boolean => !place.closest("[data-screen][hidden], [data-print-panel][hidden]");

/** An element that shows a record and acts on it. */
export function recordElement(tag: "article" | "button", className: string, record: StockRecord): HTMLElement {
  const element = make(tag, className);
  element.dataset.id = String(record.id);
  // With every change of the record, also one that isn't seen here, a new element takes over. What another device has changed
  // before may come without a newer time.
  element.dataset.mod = hashRecord(record) ?? "";
  return element;
}

/** So many cards fill any window. */
const FIRST_SIGHT = 12;

/** Gives a card the controls that it has been without so far. */
const withoutControls = new WeakMap<Element, () => void>();

/**
 * Gives a card its controls once it comes near the window. The browser looks through all fields of the page whenever one of them
 * changes, so a thousand cards must not bring theirs along. Their texts are always there, and can be searched.
 */
export function addNearWindow(card: HTMLElement, build: () => HTMLElement): void {
  const complete = () => {
    if (withoutControls.delete(card)) card.append(build());
  };
  withoutControls.set(card, complete);
  // They stay: a card that shrank behind the window would make the list jump on the way back.
  card.addEventListener("contentvisibilityautostatechange", (event) => {
    if (!(event as ContentVisibilityAutoStateChangeEvent).skipped) complete();
  });
  // Not every browser tells.
  if (!("ContentVisibilityAutoStateChangeEvent" in window)) complete();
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
  // What comes in the place of a complete card is complete at once, and so is what is shown first.
  for (const [index, element] of next.entries()) {
    const there = present[index];
    if (there ? !withoutControls.has(there) : index < FIRST_SIGHT) withoutControls.get(element)?.();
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
