/**
 * Every control of the editor is on the page once. Between a PC's layout and the others a few blocks change their place;
 * each has an empty dock in both worlds, so nobody has to remember where it came from.
 */
import { byId } from "../core/platform/elements.ts";

const BLOCKS: readonly (readonly [block: string, dock: string, pcDock: string])[] = [
  ["create-block", "create-dock", "pc-add"],
  ["objects-block", "objects-dock", "pc-objects"],
  ["edit-block", "edit-dock", "pc-pane-object"],
  ["select-block", "select-dock", "pc-select-dock"],
  ["face-block", "face-dock", "pc-face-dock"],
  ["edge-block", "edge-dock", "pc-edge-dock"],
];

export function arrangeBlocks(forPc: boolean): void {
  for (const [block, dock, pcDock] of BLOCKS) move(byId(block), byId(forPc ? pcDock : dock));
}

/** The colour for one face belongs to the face's operations only while faces are picked; whole parts are painted too. */
export function arrangePaint(besideFaces: boolean): void {
  move(byId("paint-block"), byId(besideFaces ? "pc-paint-dock" : "paint-dock"));
}

function move(block: HTMLElement, dock: HTMLElement): void {
  if (block.parentElement === dock) return;
  if ("moveBefore" in Element.prototype) {
    // Keeps the focus, what is being typed and how far a list is scrolled.
    dock.moveBefore(block, null);
    return;
  }
  // An entry that ended during the move would have the editor redraw half a page.
  const field = document.activeElement;
  if (field instanceof HTMLElement && block.contains(field)) field.blur();
  dock.append(block);
}
