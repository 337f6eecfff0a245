/** Fills the memory of errors from the moment when this module is loaded, so that the start-up's own errors are in it. */
import { loggedText, remember } from "./error-ring.ts";
import { onUncaught } from "./uncaught.ts";

onUncaught(({ kind, message, stack }) => remember(kind, message, stack));

const log = console.error;
console.error = (...words: unknown[]) => {
  remember("console", loggedText(words));
  log(...words);
};
