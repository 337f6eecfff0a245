/** What is asked before a paper leaves the house: only money that has come is taken off, and no price changes in silence. */
import { type Currency, currency } from "../../core/model/money.ts";
import {
  lastDeposit,
  openDeposits,
  type PaperSum,
  paidDeposit,
  totalOf,
  withLastPaper,
  withPaidDeposit,
} from "../../core/model/orders.ts";
import type { QuoteRecord } from "../../core/model/workshop-records.ts";
import { trelmoChoose } from "../../core/platform/dialogs.ts";
import { run } from "../../core/platform/work-queue.ts";
import { givenNumbers } from "../../core/store/given-numbers.ts";
import type { Workshop } from "../../workshop/workshop-interface.ts";
import type { PrintWindow } from "./print-document.ts";

export interface PaperQuestion {
  /** Nobody reads the same question twice for one paper. */
  readonly text: string;
  /** Returns what remembers the answer, which fails with undefined; nothing when the paper is to stay. */
  ask(): Promise<(() => unknown) | undefined>;
}

interface Settling {
  /** Those that are open by now. */
  questions(): readonly (PaperQuestion | undefined)[];
  /** Opens with the last press, and never lies over a question. */
  readonly printing?: PrintWindow | undefined;
  /** What the other devices know may bring another question. */
  meetDevices?(): Promise<unknown>;
}

/** Asks what has to be known of a paper first. False when somebody calls it off. */
export async function settled({ questions, printing, meetDevices }: Settling): Promise<boolean> {
  const asked = new Set<string>();
  const next = () => questions().find((each) => each && !asked.has(each.text));
  for (;;) {
    const answers: (() => unknown)[] = [];
    // Without a question nothing is waited for: the window has to open while the press is being handled.
    for (let open = next(); open; open = next()) {
      asked.add(open.text);
      const remember = await open.ask();
      if (!remember) return false;
      answers.push(remember);
    }
    printing?.open();
    const kept = await Promise.all(answers.map((remember) => remember()));
    await meetDevices?.();
    const isKept = !kept.includes(undefined);
    if (isKept && !next()) return !printing?.isClosed();
    printing?.close();
    if (!isKept) return false;
  }
}

export const ANSWERED = () => true;

interface AskingPaper {
  /** It closes the order. What hasn't come when an earlier paper is sent may be on its way: then the invoice asks again. */
  readonly isFinal: boolean;
  /** A request that is sent once more doesn't ask about itself. */
  readonly number?: string;
}

/** Whether each deposit has come that was asked for. The answer stays with the order. */
export function depositQuestion(workshop: Workshop, order: QuoteRecord, paper: AskingPaper): PaperQuestion | undefined {
  const open = openDeposits(order, givenNumbers().papers).filter(({ number }) => number !== paper.number);
  const last = open.at(-1);
  if (!last) return undefined;
  const textOf = (number: string) =>
    `Žádá o ni ${number}. Odečte se, jen když přišla. Odpověď můžeš změnit na faktuře i na kartě zakázky.`;
  return {
    text: textOf(last.number),
    async ask() {
      const said: { number: string; paid: number }[] = [];
      let paid = paidDeposit(order);
      for (const { number, deposit } of open) {
        const title = `Přišla záloha ${currency(deposit, workshop.currencyOf(order))}?`;
        const answer = await trelmoChoose(title, textOf(number), "Přišla", "Nepřišla");
        if (!answer) return undefined;
        if (answer === "Přišla") paid += deposit;
        else if (!paper.isFinal) continue;
        said.push({ number, paid });
      }
      return () => sayPaid(workshop, order.id, ...said);
    },
  };
}

/** What somebody has said of the deposit, beside the other answer: it may have come since, or not after all. */
export function saidDeposit(workshop: Workshop, order: QuoteRecord) {
  const { number = "", deposit = 0, before = 0, paid } = lastDeposit(order, givenNumbers().papers) ?? {};
  if (paid === undefined) return undefined;
  const say = (sum: number) => () => sayPaid(workshop, order.id, { number, paid: sum });
  const money = (sum: number) => currency(sum, workshop.currencyOf(order));
  return paid === before
    ? { text: `Záloha ${money(deposit)} nepřišla.`, otherwise: "Přišla", change: say(before + deposit) }
    : { text: `Záloha ${money(paid)} přišla.`, otherwise: "Nepřišla", change: say(before) };
}

/** Notes how much had come by each paper, in all; undefined when the device refuses to keep it. */
export const sayPaid = (workshop: Workshop, id: number, ...said: readonly { number: string; paid: number }[]) =>
  run(() =>
    workshop.update("quotes", id, (stored) =>
      said.reduce((order, { number, paid }) => withPaidDeposit(order, paid, number), stored),
    ),
  );

/** Both sums, where they differ. A correction is compared with nothing: it takes the place of what it corrects. */
export function otherSum({ lastPaper }: QuoteRecord, { number, total }: PaperSum, code: Currency): string | undefined {
  if (!lastPaper || lastPaper.total === total || (number && number === lastPaper.number)) return undefined;
  const [before, now] = [lastPaper.total, total].map((sum) => currency(sum, code));
  return lastPaper.number
    ? `Poslední vydaný doklad zakázky (${lastPaper.number}) uvádí cenu ${before}, tenhle ${now}.`
    : `Poslední vydaný doklad zakázky uvádí cenu ${before}, tenhle ${now}.`;
}

/** A paper that shows the order as it was saved. */
export const ownPaper = (order: Pick<QuoteRecord, "cost" | "lastPaper">): PaperSum => ({
  number: "",
  total: totalOf(order),
});

/** The order's next papers are compared with this one. */
export async function rememberPaper(workshop: Workshop, order: QuoteRecord, paper: PaperSum): Promise<void> {
  if (withLastPaper(order, paper, Date.now()) === order) return;
  await run(() => workshop.update("quotes", order.id, (stored) => withLastPaper(stored, paper, Date.now())));
}
