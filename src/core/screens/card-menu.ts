/** The "⋯" menu of a card. Its actions are made each time it opens, so that they fit what is open and chosen then. */
import { byId, make } from "../platform/elements.ts";

export interface MenuAction {
  label: string;
  /** For whoever hears the action without seeing its card. */
  spoken?: string;
  danger?: boolean;
  act(): void;
}

const EDGE = 10;
const GAP = 6;

export function cardMenu(spoken: string, actions: () => MenuAction[]): HTMLDetailsElement {
  const menu = make("details", "project-card-menu");
  const summary = make("summary", "", "⋯");
  summary.ariaLabel = spoken;
  // Opened by hand, so that the list stands in its place before anybody sees it.
  summary.addEventListener("click", (event) => {
    event.preventDefault();
    const opens = !menu.open;
    closeCardMenus();
    if (!opens) return;
    const list = actionList(actions());
    menu.append(list);
    menu.open = true;
    place(list, summary);
  });
  menu.append(summary);
  return menu;
}

/** Where the button of the open menu stood when its list was placed. */
let placedAt = 0;

/** Closes card menus when the page moves under them or the person turns elsewhere. */
export function setupCardMenus(): void {
  document.addEventListener("pointerdown", ({ target }) => {
    if (!(target instanceof Element && target.closest(".project-card-menu"))) closeCardMenus();
  });
  // The news of a scroll that ended before the menu opened may come after it.
  const hasMoved = () => {
    const button = document.querySelector(".project-card-menu[open] > summary");
    return button !== null && button.getBoundingClientRect().top !== placedAt;
  };
  document.addEventListener("scroll", () => hasMoved() && closeCardMenus(), { capture: true });
  document.addEventListener("keydown", ({ key }) => key === "Escape" && closeCardMenus());
  window.addEventListener("resize", closeCardMenus);
}

function closeCardMenus(): void {
  for (const menu of document.querySelectorAll<HTMLDetailsElement>(".project-card-menu[open]")) {
    if (menu.contains(document.activeElement)) menu.querySelector("summary")?.focus();
    menu.open = false;
    menu.querySelector(".menu")?.remove();
  }
}

function actionList(actions: readonly MenuAction[]): HTMLElement {
  const list = make("div", "menu");
  for (const { label, spoken, danger, act } of actions) {
    const button = make("button", danger ? "danger" : "", label);
    if (spoken) button.ariaLabel = spoken;
    button.addEventListener("click", act);
    list.append(button);
  }
  list.addEventListener("click", closeCardMenus);
  return list;
}

/** Below the button, or above it where the window ends; never under the header or a navigation bar at the lower edge. */
function place(list: HTMLElement, summary: HTMLElement): void {
  const header = document.querySelector(".app-header")?.getBoundingClientRect();
  const top = (header?.bottom ?? 0) + 8;
  const bottom = lowerEdge();
  list.style.maxHeight = `${Math.max(140, bottom - top)}px`;
  const { offsetWidth: width, offsetHeight: height } = list;
  const button = summary.getBoundingClientRect();
  placedAt = button.top;

  let y = button.bottom + GAP;
  if (y + height > bottom) {
    const above = button.top - GAP - height;
    y = above >= top ? above : Math.max(top, bottom - height);
  }
  const x = Math.max(EDGE, Math.min(button.right - width, window.innerWidth - width - EDGE));
  list.style.top = `${Math.round(y)}px`;
  list.style.left = `${Math.round(x)}px`;
}

function lowerEdge(): number {
  const bar = byId("app-nav");
  const { position, display } = getComputedStyle(bar);
  if (position !== "fixed" || display === "none") return window.innerHeight - 12;
  return Math.min(window.innerHeight, bar.getBoundingClientRect().top) - EDGE;
}
