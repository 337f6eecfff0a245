/** The whole sheet at a glance, scaled down to its stage. A press on it begins the writing. */
import { byId } from "../../core/platform/elements.ts";

const SHEET_PX = 760;
const LEAST_PX = 240;
/** Beside a wide window's other cards a larger preview would only push them away. */
const BESIDE_CARDS_PX = 480;
const WIDE_WINDOW = matchMedia("(min-width: 761px)");

/** How much smaller than the sheet its preview is where there is so much room. */
const zoomIn = (room: number): number =>
  Math.min(Math.max(room, LEAST_PX), WIDE_WINDOW.matches ? BESIDE_CARDS_PX : SHEET_PX) / SHEET_PX;

export function setupPreview(startWriting: () => void) {
  const stage = byId("studio-stage");
  const frame = byId("studio-frame");
  const sheet = byId("studio-sheet");
  let isPreview = true;

  const fields = () => [...sheet.querySelectorAll<HTMLElement>("input, textarea")];
  frame.addEventListener("click", ({ clientX: x, clientY: y }) => {
    if (!isPreview) return;
    // Nothing is found where nothing can be pressed.
    sheet.inert = false;
    const pressed = fields().indexOf(document.elementFromPoint(x, y) as HTMLElement);
    startWriting();
    // Its text is at another place now, and some lines were drawn anew.
    const field = fields()[pressed];
    field?.focus();
    // Whoever comes into a number means a new one.
    if (field instanceof HTMLInputElement && field.type === "number") field.select();
  });
  frame.addEventListener("keydown", (event) => {
    if (!isPreview || (event.key !== "Enter" && event.key !== " ")) return;
    event.preventDefault();
    startWriting();
  });
  // The bar is as wide as the stage, and doesn't grow with the sheet.
  new ResizeObserver(fitSheet).observe(byId("studio-bar"));

  function fitSheet() {
    // Nothing to measure while another screen is shown, and asking for it would lay that one out.
    if (stage.closest("[hidden]")) return;
    const { paddingLeft, paddingRight } = getComputedStyle(stage);
    const room = stage.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
    if (room > 0) stage.style.setProperty("--zoom", String(zoomIn(room)));
    growTexts();
  }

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
      fitSheet();
    },
    /** After something was typed. */
    grow: growTexts,
  };
}
