/** Menus and popovers over the PC workspace: one at a time, gone with the next press beside it. */

let open: { readonly panel: HTMLElement; readonly toggle: HTMLElement | undefined } | undefined;

/** Shows the panel and closes whatever else floats; `toggle` is the control that it belongs to. */
export function openFloating(panel: HTMLElement, toggle?: HTMLElement): void {
  closeFloating();
  open = { panel, toggle };
  panel.hidden = false;
  if (toggle) toggle.ariaExpanded = "true";
}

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

/** Closes the open panel before anything else learns of a press beside it. */
export function followPressesBeside(): void {
  document.addEventListener(
    "pointerdown",
    ({ target }) => {
      if (open && ![open.panel, open.toggle].some((part) => part?.contains(target as Node))) closeFloating();
    },
    { capture: true },
  );
}
