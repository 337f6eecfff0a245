/** The look that is in force: the one place where it is kept, changed and asked for. */
import { QUOTE_DESIGN } from "../../core/model/record-joins.ts";
import { on } from "../../core/platform/page-events.ts";
import { cleanQuoteDesign, loadQuoteDesign, type QuoteDesign, saveQuoteDesign } from "./quote-design.ts";

export type QuoteLook = ReturnType<typeof createQuoteLook>;

export function createQuoteLook() {
  const followers: (() => void)[] = [];
  let design = loadQuoteDesign();

  function replace(next: QuoteDesign) {
    design = next;
    for (const follow of followers) follow();
  }

  on("trelmo-sync-applied", ({ keys }) => {
    if (keys.includes(QUOTE_DESIGN)) replace(loadQuoteDesign());
  });

  return {
    get design() {
      return design;
    },
    /**
     * False when the device refuses to keep it; it is in force all the same. `before` is what somebody has written over, as far as
     * the look is another by now.
     */
    save(changed: QuoteDesign, before?: Partial<QuoteDesign>): boolean {
      const isKept = saveQuoteDesign(cleanQuoteDesign(changed), { ...design, ...before });
      replace(loadQuoteDesign());
      return isKept;
    },
    /** `follow` is called whenever another look is in force, also one that came from another device. */
    onChange(follow: () => void) {
      followers.push(follow);
    },
  };
}
