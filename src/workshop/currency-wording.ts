/** Units beside fields are written for crowns. A workshop that reckons in euros reads euros there. */
import { isInEnglish } from "../core/platform/i18n.ts";
import { on } from "../core/platform/page-events.ts";
import { createTextLayer, followPageTexts } from "../core/platform/page-texts.ts";
import type { Workshop } from "./workshop.ts";

export function setupCurrencyWording(workshop: Workshop): void {
  const inEuros = createTextLayer((text) => unitInEuros(text, isInEnglish()));
  let isFollowing = false;

  function update(changed: Node = document.body): void {
    if (workshop.currencyCode !== "EUR") {
      if (isFollowing) inEuros.restore(changed);
      return;
    }
    inEuros.apply(changed);
    if (!isFollowing) followPageTexts(update);
    isFollowing = true;
  }
  let shown = "";
  workshop.onRender(() => {
    if (shown !== workshop.currencyCode) update();
    shown = workshop.currencyCode;
  });
  // Translation looks texts up as they were written. What it writes is followed.
  on("trelmo:lang", () => inEuros.restore(document.body));
}

/** Only units: an amount, and the name of a currency on offer, stay what they are. */
export function unitInEuros(text: string, isEnglish: boolean): string | undefined {
  if (/Kč/.test(text) && /CZK/.test(text)) return undefined;
  // A browser that translates the page writes this over Czech units, too.
  const inEnglish = text.replace(/(?<=^|\()CZK(?=[)/ ])|CZK(?=\/)/, "EUR");
  return isEnglish ? inEnglish : inEnglish.replace(/(?<=^|\()Kč(?=[)/ ])|Kč(?=\/)/, "€");
}
