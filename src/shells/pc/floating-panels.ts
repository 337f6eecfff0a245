/** Menus and popovers over the PC workspace: one at a time, gone with the next press beside it. */

/** Who works with the keyboard goes on in what a key has opened. */
let isByKey = false;
let open:
  | { readonly panel: HTMLElement; readonly toggle: HTMLElement | undefined; readonly from: Element | null }
  | undefined;

/** Shows the panel and closes whatever else floats; `toggle` is the control that it belongs to. */
export function openFloating(panel: HTMLElement, toggle?: HTMLElement): void {
  closeFloating();
  open = { panel, toggle, from: document.activeElement };
  panel.hidden = false;
  if (toggle) toggle.ariaExpanded = "true";
  if (isByKey) controlsOf(panel)[0]?.focus();
}

const controlsOf = (panel: HTMLElement) =>
  [...panel.querySelectorAll<HTMLElement>("button:enabled, summary, input:enabled")].filter((control) =>
    control.checkVisibility(),
  );

export function closeFloating(): void {
  if (!open) return;
  const { panel, toggle, from } = open;
  open = undefined;
  const focused = document.activeElement;
  if (focused instanceof HTMLElement && panel.contains(focused)) {
    // Back to where the keys were: on a control, or free for commands.
    focused.blur();
    if (from instanceof HTMLElement) from.focus();
  }
  panel.hidden = true;
  if (toggle) toggle.ariaExpanded = "false";
}

export function toggleFloating(panel: HTMLElement, toggle: HTMLElement): void {
  if (panel.hidden) openFloating(panel, toggle);
  else closeFloating();
}

export const isFloatingOpen = (): boolean => open !== undefined;

/** Whether the keys belong to the open panel, where the focus is. */
export const isInFloating = (): boolean => open?.panel.contains(document.activeElement) ?? false;

const ARROWS = new Map([
  ["ArrowDown", 1],
  ["ArrowUp", -1],
]);

/** The arrow keys lead through an open panel, and the tab key stays within it. */
function followKeys(event: KeyboardEvent): void {
  const { key, shiftKey, target } = event;
  const tab = shiftKey ? -1 : 1;
  const step = key === "Tab" ? isInFloating() && tab : ARROWS.get(key);
  if (!open || !step || (key !== "Tab" && target instanceof HTMLInputElement)) return;
  event.preventDefault();
  const controls = controlsOf(open.panel);
  const at = controls.indexOf(document.activeElement as HTMLElement);
  controls.at(at < 0 && step < 0 ? -1 : (at + step) % controls.length)?.focus();
}

/** Closes the open panel before anything else learns of a press beside it, and lets the keys lead through it. */
export function followPressesBeside(): void {
  for (const type of ["keydown", "pointerdown"]) {
    window.addEventListener(
      type,
      () => {
        isByKey = type === "keydown";
      },
      { capture: true },
    );
  }
  document.addEventListener("keydown", followKeys);
  document.addEventListener(
    "pointerdown",
    ({ target }) => {
      if (open && ![open.panel, open.toggle].some((part) => part?.contains(target as Node))) closeFloating();
    },
    { capture: true },
  );
}
