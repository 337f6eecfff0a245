import { isTyping, keysOf } from "../core/platform/keys.ts";
import { drop } from "../core/platform/page-events.ts";
import { topDialog } from "../core/platform/top-layer.ts";

/** What may be a tool's own key, change the model or open another one. Others, such as Escape or F5, are never held back. */
const TOOL_KEY = /^(.|enter|tab|delete|backspace|mod\+(shift\+)?[zyd])$/;

/**
 * The returned function opens a tool. A key that is pressed before the tool is there is meant for it, and reaches it then;
 * when it can't open, the key does nothing. Called before the workspace follows its own keys, which would come first.
 */
export function followEarlyKeys(): (open: () => Promise<void>) => Promise<void> {
  let early: KeyboardEvent[] | undefined;
  const keep = (event: KeyboardEvent) => {
    if (!early || topDialog() || isTyping(event) || !TOOL_KEY.test(keysOf(event))) return;
    drop(event);
    early.push(event);
  };
  window.addEventListener("keydown", keep, { capture: true });
  // Whoever goes on elsewhere no longer waits for a tool that may never arrive.
  const goOn = ({ detail }: MouseEvent) => {
    if (detail < 2) early = undefined;
  };
  window.addEventListener("mousedown", goOn, { capture: true });
  return async (open) => {
    const keys: KeyboardEvent[] = [];
    early = keys;
    try {
      await open();
    } finally {
      if (early === keys) early = undefined;
      // By now the tool has taken the focus.
      for (const key of topDialog() ? keys : [])
        (document.activeElement ?? document.body).dispatchEvent(new KeyboardEvent(key.type, key));
    }
  };
}
