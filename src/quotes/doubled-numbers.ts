/** Two devices that were apart may have given the same number to two documents. Both have left the house, so only a person can settle it. */

import { doubledPapers, PAPERS, type Paper } from "../core/model/papers.ts";
import { QUOTE_DESIGN } from "../core/model/record-joins.ts";
import { on, raise } from "../core/platform/page-events.ts";
import { givenNumbers } from "../core/store/given-numbers.ts";

export function followDoubledNumbers(): void {
  const doubled = () => doubledPapers(givenNumbers().papers);
  const told = new Set(doubled().map(textOf));
  on("trelmo-sync-applied", ({ keys }) => {
    if (!keys.includes(PAPERS)) return;
    const found = doubled().filter((same) => !told.has(textOf(same)));
    for (const same of found) told.add(textOf(same));
    if (found.length)
      raise(
        "zelvorn:merge-notes",
        found.map((same) => ({ text: textOf(same), key: placeOf(same) })),
      );
  });
}

function textOf([{ number, issued }, ...others]: readonly [Paper, ...Paper[]]): string {
  const names = [issued, ...others.map((other) => other.issued)].map((each) => each?.to || "zákazník beze jména");
  return `Číslo ${number} mají dva doklady: ${names.join(", ")}. Jednomu z nich dej nové.`;
}

/** The orders that they belong to, else the papers themselves. */
const placeOf = (same: readonly Paper[]) => {
  const made = same.findLast(({ quoteId }) => quoteId !== undefined);
  return made ? `s:quotes:${made.quoteId}` : QUOTE_DESIGN;
};
