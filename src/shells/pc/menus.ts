/** The menus in the header. What they hold is worked out anew whenever one opens. */
import { byId, make } from "../../core/platform/elements.ts";
import type { Commands } from "../commands.ts";
import type { Workspace } from "../workspace.ts";
import { closeFloating, openFloating } from "./floating-panels.ts";
import { MENUS, type MenuEntry } from "./menu-entries.ts";

/** Room for the widest entry at the right edge of the window. */
const MENU_ROOM = 300;

export function setupMenus({ commands }: Workspace): void {
  const dropdown = byId("pc-dropdown");
  const titles = MENUS.map(([title, groups]) => {
    const button = make("button", "pc-menu", title);
    button.ariaHasPopup = "menu";
    button.ariaExpanded = "false";
    button.onclick = () => (isOpen(button) ? closeFloating() : open(button, groups));
    button.onpointerenter = () => {
      if (titles.some(isOpen) && !isOpen(button)) open(button, groups);
    };
    return button;
  });
  byId("pc-menubar").replaceChildren(...titles);

  function open(title: HTMLElement, groups: readonly (readonly MenuEntry[])[]): void {
    fillMenu(dropdown, groups, commands);
    dropdown.ariaLabel = title.textContent;
    openFloating(dropdown, title);
    const { left, bottom } = title.getBoundingClientRect();
    dropdown.style.left = `${Math.max(4, Math.min(left, innerWidth - MENU_ROOM))}px`;
    dropdown.style.top = `${bottom + 4}px`;
  }

  // The arrow keys lead through an open menu, and from menu to menu.
  document.addEventListener("keydown", (event) => {
    const aside = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (dropdown.hidden || !(aside || step)) return;
    event.preventDefault();
    if (aside) titles.at((titles.findIndex(isOpen) + aside) % titles.length)?.click();
    if (!step) return;
    const items = [...dropdown.querySelectorAll<HTMLElement>("button:enabled")];
    const at = items.indexOf(document.activeElement as HTMLElement);
    items.at(at < 0 && step < 0 ? -1 : (at + step) % items.length)?.focus();
  });
}

/** Puts the commands that are there into a menu, as they are now; lines separate the groups. */
export function fillMenu(menu: HTMLElement, groups: readonly (readonly MenuEntry[])[], commands: Commands): void {
  const shown = groups.map((group) => group.filter(([, , command]) => commands[command].exists()));
  const items = shown
    .filter((group) => group.length)
    .flatMap((group) => [make("hr"), ...group.map((entry) => itemOf(entry, commands))]);
  menu.replaceChildren(...items.slice(1));
}

function itemOf([label, keys, name]: MenuEntry, commands: Commands): HTMLElement {
  const command = commands[name];
  const item = make("button", name === "remove" ? "danger" : "");
  item.append(make("span", "", label), make("kbd", "", keys));
  item.dataset.command = name;
  item.disabled = !command.isPossible();
  item.role = command.isOn ? "menuitemcheckbox" : "menuitem";
  if (command.isOn) item.ariaChecked = String(command.isOn());
  item.onclick = () => {
    // First, since the command may open something else.
    closeFloating();
    command.run();
  };
  return item;
}

const isOpen = (title: HTMLElement) => title.ariaExpanded === "true";
