/** Rows of tabs: a list with the role `tablist` whose buttons have the role `tab`. */

/** Marks the chosen tab. The tab key stops only there, the arrow keys go on to the others. */
export function markTabs<Tab extends HTMLElement>(tabs: Iterable<Tab>, isChosen: (tab: Tab) => boolean): void {
  for (const tab of tabs) {
    const chosen = isChosen(tab);
    tab.ariaSelected = String(chosen);
    tab.tabIndex = chosen ? 0 : -1;
    tab.classList.toggle("active", chosen);
  }
}

/** How a screen shows one of its tabs; the name may be one that it doesn't have. */
const screens = new Map<string, (tab: string) => void>();

export function defineTabs(screen: string, show: (tab: string) => void): void {
  screens.set(screen, show);
}

export const showTab = (screen: string, tab: string): void => screens.get(screen)?.(tab);

const STEPS = new Map([
  ["ArrowRight", 1],
  ["ArrowLeft", -1],
]);

/** Lets the arrow keys choose the tab beside the focused one, and Home and End the first and the last. */
export function followTabKeys(): void {
  document.addEventListener("keydown", (event) => {
    const { target, key } = event;
    const row = target instanceof HTMLElement && target.role === "tab" && target.closest("[role=tablist]");
    if (!row) return;
    const tabs = [...row.querySelectorAll<HTMLElement>("[role=tab]")].filter((tab) => tab.checkVisibility());
    const step = STEPS.get(key);
    const next = step ? tabs.indexOf(target) + step : key === "Home" ? 0 : key === "End" ? -1 : undefined;
    if (next === undefined) return;
    event.preventDefault();
    tabs.at(next % tabs.length)?.click();
    // Some rows are built anew by the click.
    row.querySelector<HTMLElement>("[aria-selected=true]")?.focus();
  });
}
