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
  // Only the app's own files count: what an extension, a virus scanner or a proxy puts beside them, the page's policy refuses for good.
  // Also what the main script imports ends as an error of its element.
  addEventListener(
    "error",
    function (event) {
      if (event.target.tagName === "SCRIPT" && event.target.matches('[src^="/assets/"]')) offerRetry();
    },
    true,
  );

  // Without its styles the app would show all of its menus at once.
  function isMissing(style) {
    // Browsers differ in what they say of one that failed: nothing, or that its rules are secret.
    try {
      return !style.sheet.cssRules.length;
    } catch (_) {
      return true;
    }
  }
  var own = document.querySelectorAll('link[rel=stylesheet][href^="/assets/"]');
  var missing = Array.prototype.filter.call(own, isMissing);
  var left = missing.length;
  var cover = document.createElement("style");
  // Without an id is what the app puts there for a moment, to measure by it.
  cover.textContent = "body > [id]:not(#boot) { display: none !important } #boot[hidden] { display: block !important }";
  if (left) document.head.append(cover);
  function follow(style) {
    style.onload = function () {
      if (!--left) cover.remove();
    };
    style.onerror = function () {
      offerRetry();
      setTimeout(askAgain, 3000, style);
    };
  }
  function askAgain(style) {
    var next = style.cloneNode();
    follow(next);
    // In its place, because of two rules the later one holds.
    style.replaceWith(next);
  }
  missing.forEach(follow);
  // By then each of them has come or failed, some of them before this script could hear of it.
  addEventListener("load", function () {
    missing.filter(isMissing).forEach(askAgain);
  });

  // A connection that is only silent gives no error. Whoever waits longer still gets the app when it comes.
  setTimeout(function () {
    if (!document.getElementById("app").hidden || !retry.hidden) return;
    offerRetry();
    say(
      "Část aplikace se nenačetla ani za půl minuty. Na pomalém připojení ještě počkej, jinak to zkus znovu.",
      "A part of the app did not arrive within half a minute. On a slow line wait a little longer, otherwise try again.",
    );
  }, 30000);
})();
