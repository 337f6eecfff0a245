/** Imported before everything else: where /start-guard.js has said that the browser is too old, no other error may cover that. */
if ("old" in document.documentElement.dataset) throw new Error("The browser is too old.");
