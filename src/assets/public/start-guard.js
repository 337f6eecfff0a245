// biome-ignore-all lint/complexity/useArrowFunction: old browsers know none
/*
 * Stands before the app and apart from it, because it speaks where the app can't: in a browser that doesn't understand the
 * app's code, and when one of its files doesn't arrive. So this is written for browsers of any age, and no build touches it.
 */
(function () {
  // The dictionary comes too late.
  function say(czech, english) {
    document.getElementById("boot-message").textContent = /^(cs|sk)/i.test(navigator.language) ? czech : english;
  }
  if (!("popover" in HTMLElement.prototype && "AbortSignal" in window && "any" in AbortSignal)) {
    document.documentElement.dataset.old = "";
    say(
      "Tento prohlížeč je na Zelvorn příliš starý. Aktualizuj ho, nebo použij nový Chrome, Firefox či Safari.",
      "This browser is too old for Zelvorn. Update it, or use a current Chrome, Firefox or Safari.",
    );
    return;
  }

  var retry = document.getElementById("boot-retry");
  function offerRetry() {
    say(
      "Část aplikace se nenačetla. Zkontroluj připojení a zkus to znovu.",
      "A part of the app did not arrive. Check your connection and try again.",
    );
    retry.hidden = false;
  }
  retry.onclick = function () {
    location.reload();
  };
  // Also what the main script imports ends as an error of its element.
  addEventListener(
    "error",
    function (event) {
      if (event.target.tagName === "SCRIPT") offerRetry();
    },
    true,
  );
  // Without its styles the app would show all of its menus at once. By now each of them has come or failed.
  function loadAgain(style) {
    var next = style.cloneNode();
    next.onerror = function () {
      setTimeout(loadAgain, 3000, next);
    };
    style.parentNode.replaceChild(next, style);
  }
  function hasCome(style) {
    // Browsers differ in what they say of a missing one: nothing, or that its rules are secret.
    try {
      return style.sheet.cssRules.length > 0;
    } catch (_) {
      return false;
    }
  }
  Array.prototype.slice.call(document.querySelectorAll("link[rel=stylesheet]")).forEach(function (style) {
    if (!hasCome(style)) loadAgain(style);
  });
  // A connection that is only silent gives no error. Whoever waits longer still gets the app when it comes.
  setTimeout(function () {
    if (document.getElementById("app").hidden && retry.hidden) offerRetry();
  }, 30000);
})();
