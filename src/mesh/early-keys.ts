import { isTyping, keysOf } from "../core/platform/keys.ts";
import { drop } from "../core/platform/page-events.ts";

/** What may be a tool's own key. All others, such as Escape or F5, are never held back. */
const TOOL_KEY = /^(.|delete|backspace)$/;

/** Opens a tool. A key that is pressed before it is there is meant for it, and reaches it then. */
export async function withEarlyKeys(open: () => Promise<void>): Promise<void> {
  const early: KeyboardEvent[] = [];
  const keep = (event: KeyboardEvent) => {
    if (isTyping(event) || !TOOL_KEY.test(keysOf(event))) return;
    drop(event);
    early.push(event);
  };
  window.addEventListener("keydown", keep, { capture: true });
  try {
    await open();
  } finally {
    // The tool takes the focus first, and keys that are pressed meanwhile wait for their turn.
    setTimeout(() => {
      window.removeEventListener("keydown", keep, { capture: true });
      for (const key of early)
        (document.activeElement ?? document.body).dispatchEvent(new KeyboardEvent(key.type, key));
    });
  }
}
