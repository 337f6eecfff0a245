import { hasCatalogueWord } from "../model/filament-catalog.ts";

type ElementClass<T extends HTMLElement> = abstract new () => T;

/** The page's element with this id, as the given class. A missing or different one is named at once, at start-up. */
export function byId(id: string): HTMLElement;
export function byId<T extends HTMLElement>(id: string, kind: ElementClass<T>): T;
export function byId(id: string, kind: ElementClass<HTMLElement> = HTMLElement): HTMLElement {
  const element = document.getElementById(id);
  if (element instanceof kind) return element;
  throw new Error(`Na stránce chybí prvek „${id}“ (${kind.name}).`);
}

export const button = (id: string): HTMLButtonElement => byId(id, HTMLButtonElement);
export const input = (id: string): HTMLInputElement => byId(id, HTMLInputElement);
export const select = (id: string): HTMLSelectElement => byId(id, HTMLSelectElement);
export const dialog = (id: string): HTMLDialogElement => byId(id, HTMLDialogElement);

/** A new element for a list that is built from data; a button submits nothing unless it is told to. */
export function make<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className = "",
  text = "",
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  element.className = className;
  element.textContent = text;
  if (element instanceof HTMLButtonElement) element.type = "button";
  return element;
}

/** Somebody's own words are not translated. */
export function own<Kind extends HTMLElement>(element: Kind): Kind {
  element.translate = false;
  return element;
}

/** Nor is the name of a colour or a spool, unless the catalogue's words are in it. */
export function ownFilament<Kind extends HTMLElement>(element: Kind): Kind {
  element.translate = hasCatalogueWord(element.textContent ?? "");
  return element;
}

/** Colours a slider's track from its zero to its thumb. */
export function showFill({ style, min, max, valueAsNumber }: HTMLInputElement): void {
  const place = (value: number) => (100 * (value - Number(min))) / (Number(max) - Number(min));
  const [zero, thumb] = [Math.max(0, place(0)), place(valueAsNumber)];
  style.setProperty("--from", `${Math.min(zero, thumb)}%`);
  style.setProperty("--fill", `${Math.max(zero, thumb)}%`);
}

const shownTexts = new WeakMap<HTMLElement, string>();

/** For texts that a moving hand writes anew in every frame: the same text stays, or its translation would flicker. */
export function showText(id: string, text: string): void {
  const element = byId(id);
  if (shownTexts.get(element) === text) return;
  shownTexts.set(element, text);
  element.textContent = text;
}

/** Shows a group of fields, or hides it; a hidden one takes no part in its form. */
export function showFields(id: string, shown: boolean): void {
  const fields = byId(id, HTMLFieldSetElement);
  fields.hidden = fields.disabled = !shown;
}

/** A button that acts is busy until it has acted: it keeps the keyboard, and another press does nothing. */
export async function busyWhile(pressed: HTMLElement, act: () => unknown): Promise<void> {
  if (pressed.ariaBusy === "true") return;
  pressed.ariaBusy = "true";
  try {
    await act();
  } finally {
    pressed.ariaBusy = null;
  }
}

/**
 * What a form does in place of loading the page anew. As long as `act` lasts the form is busy and takes no typing, so that one
 * only starts what may wait for the network.
 */
export function onSubmit(id: string, act: () => unknown): void {
  const form = byId(id);
  form.addEventListener("submit", (event) => {
    event.preventDefault();
    void busyWhile(form, act);
  });
}

/** What each control that fits does. */
export function onPressAll(selector: string, act: (control: HTMLElement) => void): void {
  for (const control of document.querySelectorAll<HTMLElement>(selector)) {
    control.addEventListener("click", () => act(control));
  }
}

/** What a button does. One that another module makes may be missing: without that module there is nothing to press. */
export function onPress(id: string, act: () => unknown): void {
  const found = document.getElementById(id);
  if (found instanceof HTMLButtonElement) found.onclick = () => busyWhile(found, act);
}
