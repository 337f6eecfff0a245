/** The menus in the header. What they hold is worked out anew whenever one opens. */
import { keyOf } from "../../core/platform/command-keys.ts";
import { COMMANDS, type CommandName, type Place, wordsIn } from "../../core/platform/command-table.ts";
import { isDefined, isOn, showButton } from "../../core/platform/commands.ts";
import { byId, make } from "../../core/platform/elements.ts";
import { closeFloating, openFloating } from "./floating-panels.ts";
import { MENUS, type MenuGroups } from "./menu-entries.ts";

/** Room for the widest entry at the right edge of the window. */
const MENU_ROOM = 300;

export function setupMenus(): void {
  const dropdown = byId("pc-dropdown");
  const titles = MENUS.map(([title, groups, place]) => {
    const button = make("button", "pc-menu", title);
    button.ariaHasPopup = "menu";
    button.ariaExpanded = "false";
    button.onclick = () => (isOpen(button) ? closeFloating() : open(button, groups, place));
    button.onpointerenter = () => {
      if (titles.some(isOpen) && !isOpen(button)) open(button, groups, place);
    };
    return button;
  });
  byId("pc-menubar").replaceChildren(...titles);

  function open(title: HTMLElement, groups: MenuGroups, place?: Place): void {
    fillMenu(dropdown, groups, place);
    dropdown.ariaLabel = title.textContent;
    openFloating(dropdown, title);
    const { left, bottom } = title.getBoundingClientRect();
    dropdown.style.left = `${Math.max(4, Math.min(left, innerWidth - MENU_ROOM))}px`;
    dropdown.style.top = `${bottom + 4}px`;
  }

  // Two arrow keys lead from menu to menu.
  document.addEventListener("keydown", (event) => {
    const aside = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    if (dropdown.hidden || !aside) return;
    event.preventDefault();
    titles.at((titles.findIndex(isOpen) + aside) % titles.length)?.click();
  });
}

/** Puts the commands that are there into a menu, as they are now; lines separate the groups. */
export function fillMenu(menu: HTMLElement, groups: MenuGroups, place?: Place): void {
  const shown = groups.map((group) => group.filter(isDefined));
  const items = shown
    .filter((group) => group.length)
    .flatMap((group) => [make("hr"), ...group.map((name) => itemOf(name, place))]);
  menu.replaceChildren(...items.slice(1));
}

function itemOf(name: CommandName, place: Place | undefined): HTMLElement {
  const item = make("button", name === "remove" ? "danger" : "");
  item.append(make("span", "", place ? wordsIn(place, name) : COMMANDS[name].label), make("kbd", "", keyOf(name)));
  item.dataset.command = name;
  item.role = isOn(name) === undefined ? "menuitem" : "menuitemcheckbox";
  // First, since the command may open something else.
  item.onclick = closeFloating;
  showButton(item);
  return item;
}

const isOpen = (title: HTMLElement) => title.ariaExpanded === "true";
