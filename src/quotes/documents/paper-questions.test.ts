import { expect, test } from "vitest";
import type { QuoteRecord } from "../../core/model/workshop-records.ts";
import type { Workshop } from "../../workshop/workshop-interface.ts";
import { depositQuestion, orderQuestions } from "./paper-questions.ts";

test("a second request for a deposit asks first whether the other one has come", () => {
  const documents = [{ number: "ZF-2026-001", deposit: 100 }];
  const asks = (number: string) =>
    depositQuestion({} as Workshop, { documents } as unknown as QuoteRecord, { isFinal: false, number })?.text;
  expect(asks("ZF-2026-002")).toContain("ZF-2026-001");
  expect(asks("ZF-2026-001"), "sent once more").toBeUndefined();
});

test("an earlier version's order asks for its price only where its last paper told another one", () => {
  const asks = (told: number) => {
    const documents = [{ number: "FA-2026-002", taken: 0, credit: 100 }];
    const order = { id: 1, cost: { total: 500 }, lastPaper: { total: told }, documents } as unknown as QuoteRecord;
    const workshop = { quotes: [order], currencyOf: () => "CZK" } as unknown as Workshop;
    return orderQuestions(workshop, order, { isFinal: false }).some(Boolean);
  };
  expect(asks(300)).toBe(true);
  expect(asks(500), "a credit note has lowered it since").toBe(false);
});
