import { expect, test } from "vitest";
import { cameOf, openDeposits, withCame } from "../../../core/model/orders.ts";
import type { QuoteRecord } from "../../../core/model/workshop-records.ts";
import { asksForPayment } from "./balance.ts";
import { buildDefaultDoc } from "./default-documents.ts";
import { documentFromQuote, withDocument } from "./from-quote.ts";
import { computeDocTotals } from "./totals.ts";

/** The same walk for the same seed. */
function walk(seed: number) {
  let state = seed;
  return (count: number) => {
    state = (state * 1_103_515_245 + 12_345) % 2 ** 31;
    return Math.floor((state / 2 ** 31) * count);
  };
}

test("whatever was asked for, paid, answered and printed again, the invoice asks for the rest", () => {
  for (let seed = 1; seed <= 1000; seed++) {
    const pick = walk(seed);
    const price = 10_000 + pick(90_000);
    const cost = { used: 1, total: price };
    let order: QuoteRecord = { id: 1, createdAt: "", status: "sent", job: { job: "Hák", qty: 1, hours: 1 }, cost };
    /** What the customer has paid by each request, kept beside the app. */
    const book = new Map<string, number>();
    const isOpen = (number: string) => openDeposits(order, {}).some((open) => open.number === number);
    const received = () => [...book.values()].reduce((sum, paid) => sum + paid, 0);
    const requests = new Map<string, ReturnType<typeof documentFromQuote>>();

    const print = (number: string) => {
      const request = requests.get(number) ?? documentFromQuote(buildDefaultDoc("deposit"), order, number);
      requests.set(number, { ...request, depositPct: 10 + pick(91) });
      order = withDocument(order, requests.get(number)!);
    };
    const pay = (number: string) => {
      const request = { ...requests.get(number)!, order };
      const asked = asksForPayment(request) ? computeDocTotals(request).depositAmt : 0;
      if (isOpen(number) && !book.has(number) && received() + asked <= price) book.set(number, asked);
    };
    const answer = () => {
      let paid = cameOf(order);
      for (const { number } of openDeposits(order, {})) {
        paid += book.get(number) ?? 0;
        order = withCame(order, paid, number);
      }
    };

    for (let step = 0; step < 8; step++) {
      const known = [...requests.keys()][pick(requests.size)];
      const act = pick(4);
      if (!known || act === 0) print(`ZF-${requests.size + 1}`);
      else if (act === 1) pay(known);
      else if (act === 2) answer();
      // What is on its way is answered first.
      else if (!(book.has(known) && isOpen(known))) print(known);
    }
    answer();
    const invoice = documentFromQuote(buildDefaultDoc("invoice"), order, "FA-1");
    expect(computeDocTotals(invoice).depositAmt, `seed ${seed}`).toBe(price - received());
  }
});
