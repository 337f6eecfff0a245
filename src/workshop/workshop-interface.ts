/** What other rooms know of the workshop: types. The objects reach them through the composition root. */

export type { LogStart, OpenLogDialog } from "./print-log/log-dialog.ts";
export type { CapturedEntry } from "./print-log/log-sources.ts";
export type { Workshop } from "./workshop.ts";
export type { PrintStock } from "./workshop-screen.ts";
