/**
 * Imported before everything else: in a browser that lacks what the app is built on, any part of it could be the first to fail,
 * with an error that tells nobody what to do.
 */
const isCurrent = "popover" in HTMLElement.prototype && "any" in AbortSignal;

if (!isCurrent) {
  const message = document.getElementById("boot-message");
  if (message) {
    // The dictionary comes too late.
    message.textContent = /^(cs|sk)/i.test(navigator.language)
      ? "Tento prohlížeč je na Zelvorn příliš starý. Aktualizuj ho, nebo použij nový Chrome, Firefox či Safari."
      : "This browser is too old for Zelvorn. Update it, or use a current Chrome, Firefox or Safari.";
  }
  throw new Error("The browser is too old.");
}
