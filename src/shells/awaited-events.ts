/** Events that the shells raise for tools of other rooms. A command whose event nobody answers is not shown. */
declare module "../core/platform/page-events.ts" {
  interface PageEvents {
    "trelmo:comments": undefined;
    "trelmo:cut-plane": undefined;
    "trelmo:share": undefined;
    "trelmo:share-open": undefined;
    "trelmo:report-problem": undefined;
    /** Shows or hides the parts list or the properties of a PC. */
    "trelmo:pc-pane": "left" | "right";
    "trelmo:pc-tour": undefined;
    /** Switches the tips at the cursor. */
    "trelmo:pc-tips": undefined;
    "trelmo:pc-shortcuts": undefined;
    "trelmo:pc-key-settings": undefined;
  }
}

export {};
