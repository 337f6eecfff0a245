/** Keeps the whole page worded for the mouse and the keyboard at hand while the PC workspace is set up. English texts fit both. */
import { isInEnglish } from "../../core/platform/i18n.ts";
import { forKeyboard } from "../../core/platform/keys.ts";
import { on } from "../../core/platform/page-events.ts";
import { createTextLayer, followPageTexts } from "../../core/platform/page-texts.ts";
import { isPcShell } from "../../core/platform/pc-layout.ts";
import { reword } from "./mouse-words.ts";

/** Returns what brings the page's words in line after the workspace has changed. */
export function setupMouseWording(): () => void {
  const forMouse = createTextLayer((text) => forKeyboard(reword(text)));
  let isFollowing = false;

  function update(changed: Node = document.body): void {
    if (!isPcShell() || isInEnglish()) {
      forMouse.restore(changed);
      return;
    }
    forMouse.apply(changed);
    // A phone never gets here, and has nothing to follow.
    if (!isFollowing) followPageTexts(update);
    isFollowing = true;
  }
  on("trelmo:lang", (language) => {
    // English is looked up by the page's own texts; the Czech ones are back when the switch is through.
    if (language === "en") update();
    else queueMicrotask(update);
  });
  return update;
}
