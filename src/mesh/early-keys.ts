import { drop } from "../core/platform/page-events.ts";

/** What is pressed while a tool waits for `work` is meant for the tool, and reaches it as soon as it has opened. */
export async function withEarlyKeys<Work>(work: Promise<Work>): Promise<Work> {
  const early: KeyboardEvent[] = [];
  const keep = (event: KeyboardEvent) => {
    drop(event);
    early.push(event);
  };
  window.addEventListener("keydown", keep, { capture: true });
  try {
    return await work;
  } finally {
    // The tool opens first, and a later key comes later.
    setTimeout(() => {
      window.removeEventListener("keydown", keep, { capture: true });
      for (const key of early)
        (document.activeElement ?? document.body).dispatchEvent(new KeyboardEvent(key.type, key));
    });
  }
}
