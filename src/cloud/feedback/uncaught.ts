/** What no part of the app has caught: an error, or a promise that failed with nobody waiting. */
interface Uncaught {
  kind: "error" | "promise";
  message: string;
  stack: string;
}

export function onUncaught(act: (failure: Uncaught) => void): void {
  window.addEventListener("error", ({ message, error, filename, lineno }) => {
    // A browser's word for a size that settles in the next frame.
    if (message.startsWith("ResizeObserver loop")) return;
    act({
      kind: "error",
      message: message || textOf(error),
      stack: stackOf(error) || `${filename}:${lineno}`,
    });
  });
  window.addEventListener("unhandledrejection", ({ reason }) => {
    // Whatever was stopped, by us, by a full disk or with its database, has told whoever waited for it.
    if (reason instanceof DOMException && /^(Abort|Unknown)Error$/.test(reason.name)) return;
    act({ kind: "promise", message: textOf(reason), stack: stackOf(reason) });
  });
}

const textOf = (reason: unknown): string => (reason instanceof Error && reason.message) || String(reason);
const stackOf = (reason: unknown): string => (reason instanceof Error && reason.stack) || "";
