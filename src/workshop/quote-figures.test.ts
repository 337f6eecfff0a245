import { expect, test } from "vitest";
import { currencyOf } from "../core/model/orders.ts";
import type { QuoteRecord } from "../core/model/workshop-records.ts";
import { quoteFigures } from "./quote-figures.ts";

const total = (...quotes: Partial<QuoteRecord>[]) =>
  quoteFigures({
    quotes: quotes.map((quote) => ({ cost: { used: 0, total: 10_000 }, ...quote }) as QuoteRecord),
    currencyCode: "CZK",
    currencyOf: (quote) => currencyOf(quote, "CZK"),
  })["kpi-quotes-total"].replace(/\s/g, " ");

test("the overview counts what is paid, not what is only finished, and each currency by itself", () => {
  expect(total()).toBe("0,00 Kč celkem");
  expect(total({ status: "done", finished: true }, { status: "sent" })).toBe("200,00 Kč celkem");
  expect(total({ status: "done", finished: true }, { status: "paid" })).toBe("Zaplaceno 100,00 Kč");
  expect(total({ status: "sent", documents: [{ number: "ZF-1", paid: 4000 }] })).toBe("Zaplaceno 40,00 Kč");
  expect(total({ status: "paid" }, { status: "paid", currency: "EUR" })).toBe("Zaplaceno 100,00 Kč + 100,00 €");
});
