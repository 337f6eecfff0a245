/** What is asked before a paper leaves the house: only money that has come is taken off, and no price changes in silence. */
import { currency } from "../../core/model/money.ts";
import {
  lastDeposit,
  openDeposits,
  paidDeposit,
  toldTotal,
  totalOf,
  withPaidDeposit,
  withTotal,
} from "../../core/model/orders.ts";
import type { QuoteRecord } from "../../core/model/workshop-records.ts";
import { trelmoChoose } from "../../core/platform/dialogs.ts";
import { byId } from "../../core/platform/elements.ts";
import { run } from "../../core/platform/work-queue.ts";
import { givenNumbers } from "../../core/store/given-numbers.ts";
import type { Workshop } from "../../workshop/workshop-interface.ts";
import type { QuoteToShow } from "../quote-documents.ts";
import type { PrintWindow } from "./print-document.ts";

export interface PaperQuestion {
  readonly text: string;
  /** Nobody answers twice about the same for one paper; without it the text tells, which an answer may change. */
  readonly about?: string;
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
  const subject = ({ about, text }: PaperQuestion) => about ?? text;
  const next = () => questions().find((each) => each && !asked.has(subject(each)));
  for (;;) {
    const answers: (() => unknown)[] = [];
    // Without a question nothing is waited for: the window has to open while the press is being handled.
    for (let open = next(); open; open = next()) {
      asked.add(subject(open));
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

/** The order as it stands by now. */
export const currentOrder = <Opened extends QuoteToShow>(workshop: Workshop, opened: Opened): Opened | QuoteRecord =>
  workshop.quotes.find(({ id }) => id === opened.id) ?? opened;

/** Before a page of the order itself leaves the house, which says what is left to pay. */
export function orderQuestions(workshop: Workshop, opened: QuoteToShow, page: AskingPaper) {
  const order = workshop.quotes.find(({ id }) => id === opened.id);
  return order ? [depositQuestion(workshop, order, page), priceQuestion(workshop, order)] : [];
}

interface PricedPaper {
  /** In hundredths. */
  readonly total: number;
  /** The number of an invoice that the order has already. */
  readonly before?: string | undefined;
  /** The money for the order came for less than this. */
  readonly isAbovePaid?: boolean;
  /** Hears whether the paper is about the whole order, and whether it was the first answer. */
  answered?(isWhole: boolean, isFirst: boolean): void;
}

/**
 * Whether a paper with another price says what the order costs from now on, or is about a part of it, or about something besides.
 * Pages of the order itself say the same as it; only those of earlier versions may have told the customer otherwise.
 */
export function priceQuestion(
  workshop: Workshop,
  order: QuoteRecord,
  { total, before, isAbovePaid = false, answered }: PricedPaper = { total: totalOf(order) },
): PaperQuestion | undefined {
  const told = toldTotal(order);
  if (told === total && before === undefined) return undefined;
  const [was, is] = [told, total].map((sum) => currency(sum, workshop.currencyOf(order)));
  const [title, text, first, second] = isAbovePaid
    ? [
        "Je zaplacený i tenhle doklad?",
        `Zakázka za ${was} je zaplacená, tenhle doklad uvádí ${is}.`,
        "Zaplacený",
        "Nezaplacený",
      ]
    : before === undefined
      ? [
          "Je to nová cena zakázky?",
          `Dosud platila cena ${was}, tenhle doklad uvádí ${is}.`,
          "Nová cena",
          "Cena zůstává",
        ]
      : [
          "Nahrazuje tahle faktura tu předchozí?",
          `Zakázka za ${was} už má fakturu ${before}, tahle uvádí ${is}.`,
          "Nahrazuje",
          "Je další",
        ];
  return {
    text,
    about: `${before} ${total}`,
    async ask() {
      const answer = await trelmoChoose(title, text, first, second);
      if (!answer) return undefined;
      const isWhole = isAbovePaid || answer === first;
      answered?.(isWhole, answer === first);
      const price = isWhole ? total : told;
      return () => run(() => workshop.update("quotes", order.id, (stored) => withTotal(stored, price)));
    },
  };
}

/** What is open about a paper, or was said of it; without a text there is none. */
export function showNote(id: string, text: string | undefined) {
  const note = byId(id);
  note.hidden = !text;
  if (text) (note.firstElementChild as HTMLElement).textContent = text;
}
