/*
 * Stands before the app and apart from it: a browser that is too old may not even understand the app's code, and would stay at
 * its first message for ever. So this is written for browsers of any age, and no build touches it.
 */
if (!("popover" in HTMLElement.prototype && "AbortSignal" in window && "any" in AbortSignal)) {
  document.documentElement.dataset.old = "";
  // The dictionary comes too late.
  document.getElementById("boot-message").textContent = /^(cs|sk)/i.test(navigator.language)
    ? "Tento prohlížeč je na Zelvorn příliš starý. Aktualizuj ho, nebo použij nový Chrome, Firefox či Safari."
    : "This browser is too old for Zelvorn. Update it, or use a current Chrome, Firefox or Safari.";
}
