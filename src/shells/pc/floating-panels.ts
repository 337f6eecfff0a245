/** Menus and popovers over the PC workspace: one at a time, gone with the next press beside it. */

/** Who works with the keyboard goes on in what a key has opened. */
let isByKey = false;
let open: { readonly panel: HTMLElement; readonly toggle: HTMLElement | undefined } | undefined;

/** Shows the panel and closes whatever else floats; `toggle` is the control that it belongs to. */
export function openFloating(panel: HTMLElement, toggle?: HTMLElement): void {
  closeFloating();
  open = { panel, toggle };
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
  const { panel, toggle } = open;
  open = undefined;
  // A key that closes a menu leads back to where the menu was opened.
  if (panel.contains(document.activeElement)) toggle?.focus();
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

/** The tab key stays within the panel. */
function keepFocusInside(event: KeyboardEvent): void {
  if (event.key !== "Tab" || !open || !isInFloating()) return;
  const controls = controlsOf(open.panel);
  const at = controls.indexOf(document.activeElement as HTMLElement) + (event.shiftKey ? -1 : 1);
  event.preventDefault();
  controls.at(at % controls.length)?.focus();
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
  document.addEventListener("keydown", keepFocusInside);
  document.addEventListener(
    "pointerdown",
    ({ target }) => {
      if (open && ![open.panel, open.toggle].some((part) => part?.contains(target as Node))) closeFloating();
    },
    { capture: true },
  );
}
