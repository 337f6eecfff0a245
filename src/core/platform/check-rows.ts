/** What is right and what is wrong with a model, in a list; some of it can be put right with a press. */
import { attemptNow } from "./attempt.ts";
import { make } from "./elements.ts";
import { toast } from "./toast.ts";

export interface CheckRow {
  /** `open` isn't known yet. */
  readonly level: "ok" | "warn" | "bad" | "open";
  readonly text: string;
  /** What puts it right. */
  readonly mend?: { readonly label: string; run(): void };
}

/** `mended` is called after a row was put right. */
export function checkRow({ text, level, mend }: CheckRow, mended?: () => unknown): HTMLLIElement {
  const item = make("li", level, text);
  if (mend) {
    const button = make("button", "", mend.label);
    button.onclick = () => {
      if (attemptNow(mend.run, toast)) mended?.();
    };
    item.append(button);
  }
  return item;
}
