import { createMessageLine } from "./message-line.ts";

/** One short message at the bottom of the window. */
export const toast = createMessageLine("toast", 4500);
