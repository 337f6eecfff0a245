/** The whole sheet at a glance, scaled down to its stage. A press on it begins the writing. */
import { byId } from "../../core/platform/elements.ts";

export function setupPreview(startWriting: () => void) {
  const stage = byId("studio-stage");
  const frame = byId("studio-frame");
  const sheet = byId("studio-sheet");
  let isPreview = true;

  const fields = () => [...sheet.querySelectorAll<HTMLElement>("input, textarea")];
  frame.addEventListener("click", ({ clientX: x, clientY: y }) => {
    if (!isPreview) return;
    const pressed = fields().findIndex((field) => {
      const { left, right, top, bottom } = field.getBoundingClientRect();
      return left <= x && x <= right && top <= y && y <= bottom;
    });
    startWriting();
    // Its text is at another place now, and some lines were drawn anew.
    fields()[pressed]?.focus();
  });
  frame.addEventListener("keydown", (event) => {
    if (!isPreview || (event.key !== "Enter" && event.key !== " ")) return;
    event.preventDefault();
    startWriting();
  });
  new ResizeObserver(() => requestAnimationFrame(growTexts)).observe(stage);

  /** For browsers whose fields don't grow with their texts by themselves. */
  function growTexts() {
    if (CSS.supports("field-sizing", "content") || !stage.clientWidth) return;
    // All are measured at once: every reading after a change would lay out the whole sheet anew.
    const texts = [...sheet.querySelectorAll("textarea")];
    for (const text of texts) text.style.height = "auto";
    const heights = texts.map((text) => text.scrollHeight + 2);
    for (const [index, text] of texts.entries()) text.style.height = `${heights[index]}px`;
  }

  return {
    /** The sheet as a preview, or at its size to be written on. */
    show(asPreview: boolean) {
      isPreview = asPreview;
      stage.dataset.mode = isPreview ? "preview" : "edit";
      sheet.inert = isPreview;
      frame.role = isPreview ? "button" : null;
      frame.tabIndex = isPreview ? 0 : -1;
      frame.title = isPreview ? "Klepnutím přepneš do režimu úprav textů a cen" : "";
      growTexts();
    },
    /** After something was typed. */
    grow: growTexts,
  };
}
