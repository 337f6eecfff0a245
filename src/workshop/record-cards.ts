/** Lists of the workshop's records. Only what has changed is drawn anew, so a long list stays as it is under the finger. */
import type { StockRecord } from "../core/model/workshop-records.ts";
import { byId, make } from "../core/platform/elements.ts";

/** An element that shows a record and acts on it. */
export function recordElement(tag: "article" | "button", className: string, { id, _mod }: StockRecord): HTMLElement {
  const element = make(tag, className);
  element.dataset.id = String(id);
  // With every change of the record, also one that isn't seen here, a new element takes over.
  element.dataset.mod = String(_mod);
  return element;
}

/** How the elements looked when they were made: a translation may have changed them since. */
const looks = new WeakMap<Element, string>();

/** What each list has drawn so far, as long as `besides` stays the same. */
const drawn = new WeakMap<Element, { besides: unknown; elements: WeakMap<StockRecord, HTMLElement> }>();

/**
 * Makes a list show these records. `draw` makes the element of a record that is new or changed; all are made anew when
 * `besides` is another object, which holds what else the elements show. Those that look the same stay, and the keyboard on
 * the control that it was on. On a hidden screen or tab nothing is drawn: whoever opens one renders the workshop.
 */
export function redraw<Row extends StockRecord>(
  id: string,
  rows: readonly Row[],
  draw: (row: Row) => HTMLElement,
  besides?: unknown,
): void {
  const list = byId(id);
  if (list.closest("[data-screen][hidden], [data-print-panel][hidden]")) return;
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
  for (const element of [...list.children]) if (!kept.has(element)) element.remove();
  for (const [index, element] of next.entries()) {
    const there = list.children[index];
    if (there !== element) list.insertBefore(element, there ?? null);
  }

  const successor = holder?.isConnected === false && next.find(({ dataset }) => dataset.id === holder.dataset.id);
  if (successor) controlsOf(successor)[place]?.focus();
}

const controlsOf = (element: HTMLElement): HTMLElement[] => [
  element,
  ...element.querySelectorAll<HTMLElement>("button, input, select"),
];
