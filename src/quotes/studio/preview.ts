/** The whole sheet at a glance, scaled down to its stage. A press on it begins the writing. */
import { byId } from "../../core/platform/elements.ts";

const SHEET_WIDTH = 760;

/** Answers the function that shows the sheet as a preview, or at its size to be written on; it is fitted anew each time. */
export function setupPreview(startWriting: () => void): (isPreview: boolean) => void {
  const stage = byId("studio-stage");
  const frame = byId("studio-frame");
  const sheet = byId("studio-sheet");
  let isPreview = true;
  let waiting = 0;

  frame.addEventListener("click", () => {
    if (isPreview) startWriting();
  });
  frame.addEventListener("keydown", (event) => {
    if (!isPreview || (event.key !== "Enter" && event.key !== " ")) return;
    event.preventDefault();
    startWriting();
  });
  new ResizeObserver(fitSoon).observe(stage);
  window.addEventListener("resize", fitSoon);

  function fitSoon() {
    cancelAnimationFrame(waiting);
    waiting = requestAnimationFrame(fit);
  }

  function fit() {
    if (!stage.clientWidth) return;
    if (!CSS.supports("field-sizing", "content")) growTexts(sheet);
    const scale = isPreview ? previewScale(stage.clientWidth, window.innerWidth) : 1;
    sheet.style.scale = isPreview ? String(scale) : "";
    frame.style.width = isPreview ? `${Math.round(SHEET_WIDTH * scale)}px` : "";
    frame.style.height = isPreview ? `${Math.ceil(sheet.offsetHeight * scale)}px` : "";
  }

  return (asPreview) => {
    isPreview = asPreview;
    stage.dataset.mode = isPreview ? "preview" : "edit";
    sheet.inert = isPreview;
    frame.role = isPreview ? "button" : null;
    frame.tabIndex = isPreview ? 0 : -1;
    frame.title = isPreview ? "Klepnutím přepneš do režimu úprav textů a cen" : "";
    fitSoon();
  };
}

/** For browsers whose fields don't grow with their texts by themselves. */
function growTexts(sheet: HTMLElement) {
  // All are measured at once: every reading after a change would lay out the whole sheet anew.
  const texts = [...sheet.querySelectorAll("textarea")];
  for (const text of texts) text.style.height = "auto";
  const heights = texts.map((text) => text.scrollHeight + 2);
  for (const [index, text] of texts.entries()) text.style.height = `${heights[index]}px`;
}

/** Beside a wide window's other cards a larger preview would only push them away. */
export function previewScale(stageWidth: number, windowWidth: number): number {
  const room = Math.min(stageWidth - 16, windowWidth > 760 ? 480 : Number.POSITIVE_INFINITY);
  return Math.min(1, Math.max(240, room) / SHEET_WIDTH);
}
