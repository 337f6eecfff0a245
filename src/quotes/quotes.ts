/** Prices for customers. Their room is loaded with the first screen that shows it, or with the first price that is asked for. */
import { attempt } from "../core/platform/attempt.ts";
import { define } from "../core/platform/commands.ts";
import { on, raise } from "../core/platform/page-events.ts";
import type { QuotePrefill } from "./calculator/calculator.ts";
import { followDoubledNumbers } from "./doubled-numbers.ts";
import type { QuoteRoomHost } from "./quote-room.ts";

declare module "../core/platform/page-events.ts" {
  interface PageEvents {
    /** Opens the price of the open project. */
    "trelmo:quote": undefined;
  }
}

interface QuotesHost extends Omit<QuoteRoomHost, "stock"> {
  stock(): Promise<QuoteRoomHost["stock"]>;
}

export function setupQuotes(host: QuotesHost) {
  const { session } = host;
  const room = session.loadWith(["stock", "settings"], async () => {
    const [{ setupQuoteRoom }, stock] = await Promise.all([import("./quote-room.ts"), host.stock()]);
    return setupQuoteRoom({ ...host, stock });
  });
  define("quote", { run: () => raise("trelmo:quote") });
  /** Nobody else waits while the room is loaded. */
  const enter = (act: (opened: Awaited<ReturnType<typeof room>>) => unknown) =>
    attempt(async () => {
      const opened = await room();
      await session.join(() => act(opened));
    });
  followDoubledNumbers();
  on("trelmo:quote", () => void enter(({ priceModel }) => priceModel()));

  return {
    /** Leads to the calculator with what another tool knows of a print. */
    priceOf: (print: QuotePrefill): Promise<void> => enter(({ priceOf }) => priceOf(print)),
  };
}
