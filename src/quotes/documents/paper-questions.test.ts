import { expect, test } from "vitest";
import type { QuoteRecord } from "../../core/model/workshop-records.ts";
import type { Workshop } from "../../workshop/workshop-interface.ts";
import { depositQuestion } from "./paper-questions.ts";

test("a second request for a deposit asks first whether the other one has come", () => {
  const documents = [{ number: "ZF-2026-001", deposit: 100 }];
  const asks = (number: string) =>
    depositQuestion({} as Workshop, { documents } as unknown as QuoteRecord, { isFinal: false, number })?.text;
  expect(asks("ZF-2026-002")).toContain("ZF-2026-001");
  expect(asks("ZF-2026-001"), "sent once more").toBeUndefined();
});
