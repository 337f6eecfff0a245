/** What is asked before a paper leaves the house: only money that has come is taken off, and no price changes in silence. */
import { currency } from "../../core/model/money.ts";
import {
  cameFor,
  cameOf,
  creditNotes,
  openDeposits,
  totalOf,
  withCame,
  withStatus,
  withTotal,
} from "../../core/model/orders.ts";
import type { OrderDocument, QuoteRecord, QuoteStatus } from "../../core/model/workshop-records.ts";
import { trelmoChoose } from "../../core/platform/dialogs.ts";
import { byId } from "../../core/platform/elements.ts";
import { run } from "../../core/platform/work-queue.ts";
import { givenNumbers } from "../../core/store/given-numbers.ts";
import type { Workshop } from "../../workshop/workshop-interface.ts";
import type { QuoteToShow } from "../quote-documents.ts";
import type { PrintWindow } from "./print-document.ts";

export interface PaperQuestion {
  /** Nobody answers twice to the same for one paper. */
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
  if (!open.length) return undefined;
  const requests = (order.documents ?? []).flatMap(({ number, deposit }) => (deposit ? [number] : []));
  const textOf = (number: string) =>
    `Žádá o ni ${number}. Odečte se, jen když přišla. Odpověď můžeš změnit na faktuře i na kartě zakázky.`;
  return {
    // Of a request that is still waiting afterwards nobody is asked again for the same paper.
    text: textOf(requests.toSorted().at(-1) ?? ""),
    async ask() {
      const said: { number: string; paid: number }[] = [];
      const waiting: string[] = [];
      let paid = cameOf(order);
      for (const { number, deposit } of open) {
        const title = `Přišla záloha ${currency(deposit, workshop.currencyOf(order))}?`;
        const answer = await trelmoChoose(title, textOf(number), "Přišla", "Nepřišla");
        if (!answer) return undefined;
        if (answer === "Přišla") paid += deposit;
        if (answer === "Přišla" || paper.isFinal) said.push({ number, paid });
        else waiting.push(number);
      }
      return () => sayPaid(workshop, order.id, said, waiting);
    },
  };
}

/** What somebody has said of the deposit, beside the other answer: it may have come since, or not after all. */
export function saidDeposit(workshop: Workshop, order: QuoteRecord) {
  const { number = "", deposit, paid = 0 } = order.documents?.findLast((each) => each.paid !== undefined) ?? {};
  if (!deposit || order.status === "paid" || openDeposits(order, givenNumbers().papers).length) return undefined;
  const came = cameFor(order, number);
  const say = (sum: number) => () => sayPaid(workshop, order.id, [{ number, paid: sum }]);
  const money = (sum: number) => currency(sum, workshop.currencyOf(order));
  return came
    ? { text: `Záloha ${money(came)} přišla.`, otherwise: "Nepřišla", change: say(paid - came) }
    : { text: `Záloha ${money(deposit)} nepřišla.`, otherwise: "Přišla", change: say(paid + deposit) };
}

/**
 * Notes how much had come by each paper, in all; undefined when the device refuses to keep it. Requests that are still `waiting`
 * stand behind, or they would count as answered.
 */
const sayPaid = (
  workshop: Workshop,
  id: number,
  said: readonly { number: string; paid: number }[],
  waiting: readonly string[] = [],
) =>
  run(() =>
    workshop.update("quotes", id, (stored) => {
      const order = said.reduce((before, { number, paid }) => withCame(before, paid, number), stored);
      const isWaiting = ({ number }: OrderDocument) => Number(waiting.includes(number));
      const { documents = [] } = order;
      return { ...order, documents: documents.toSorted((a, b) => isWaiting(a) - isWaiting(b)) };
    }),
  );

/** The order as it stands by now. */
export const currentOrder = <Opened extends QuoteToShow>(workshop: Workshop, opened: Opened): Opened | QuoteRecord =>
  workshop.quotes.find(({ id }) => id === opened.id) ?? opened;

/** Before a page of the order itself leaves the house, which says what is left to pay. */
export function orderQuestions(workshop: Workshop, opened: QuoteToShow, page: AskingPaper) {
  const order = workshop.quotes.find(({ id }) => id === opened.id);
  return order
    ? [depositQuestion(workshop, order, page), toldQuestion(workshop, order), excessQuestion(workshop, order)]
    : [];
}

/** Earlier versions went on with the reckoned price, whatever somebody had typed on the last paper. */
function toldQuestion(workshop: Workshop, order: QuoteRecord): PaperQuestion | undefined {
  const { agreed, lastPaper, cost } = order;
  const total = totalOf(order);
  // What a credit note has taken off since stands on no paper of the price.
  if (agreed || !lastPaper || [total, cost?.total].includes(lastPaper.total)) return undefined;
  const money = (sum: number) => currency(sum, workshop.currencyOf(order));
  const [reckoned, told] = [money(total), money(lastPaper.total)];
  const text = `Vypočítaná cena je ${reckoned}, poslední doklad uváděl ${told}.`;
  return {
    text,
    async ask() {
      const answer = await trelmoChoose("Kolik zakázka stojí?", text, reckoned, told);
      if (!answer) return undefined;
      const price = answer === told ? lastPaper.total : total;
      // Who has paid after that paper has paid what it said.
      const came = order.status === "paid" && (lastPaper.at ?? "") <= (order.statusAt ?? "") ? price : cameOf(order);
      return () => run(() => workshop.update("quotes", order.id, (stored) => withTotal(stored, price, came)));
    },
  };
}

/**
 * Whether the money has gone back that a credit note leaves over: the order as it is `credited` by then. "Zaplaceno" doesn't say
 * it.
 */
export function excessQuestion(workshop: Workshop, order: QuoteRecord, credited = order): PaperQuestion | undefined {
  const isPaid = order.status === "paid";
  const came = Math.max(cameOf(order), cameOf({ ...order, status: "done" }));
  const excess = came - totalOf(credited);
  const isUntold = isPaid && creditNotes(order.documents).length > 0;
  if (excess <= (isUntold ? 0 : Math.max(0, came - totalOf(order)))) return undefined;
  const money = currency(excess, workshop.currencyOf(order));
  return {
    text: `Přeplatek ${money}`,
    async ask() {
      const answer = await askReturned(money);
      if (answer === "Nevrácený" && !isPaid) return ANSWERED;
      const tell = (stored: QuoteRecord) =>
        answer === "Vrácený"
          ? withStatus(withCame(stored, came - excess), stored.status, Date.now())
          : withCame(stored, came);
      return answer && (() => run(() => workshop.update("quotes", order.id, tell)));
    },
  };
}

/**
 * Whoever goes on from "Zaplaceno" to another state may have been wrong about the money. Returns what becomes of the order, and
 * nothing when it is called off.
 */
export async function leavingPaid(workshop: Workshop, order: QuoteRecord, status: QuoteStatus) {
  const came = cameOf(order);
  const unsaid = came - cameOf({ ...order, status });
  if (order.status !== "paid" || !unsaid) return (stored: QuoteRecord) => stored;
  const money = currency(Math.abs(unsaid), workshop.currencyOf(order));
  const answer =
    unsaid > 0
      ? await trelmoChoose(
          `Přišly peníze za zakázku, ${money}?`,
          "Co přišlo, o to už další doklady nežádají.",
          "Přišly",
          "Nepřišly",
        )
      : await askReturned(money);
  const isSettled = answer === "Přišly" || answer === "Vrácený";
  return answer && ((stored: QuoteRecord) => (isSettled ? withCame(stored, came) : stored));
}

/** Whether what a customer has paid too much has gone back. */
const askReturned = (money: string) =>
  trelmoChoose(`Je přeplatek ${money} vrácený?`, "Dokud není, uvádějí ho i další doklady.", "Vrácený", "Nevrácený");

/** What is open about a paper, or was said of it; without a text there is none. */
export function showNote(id: string, text: string | undefined) {
  const note = byId(id);
  note.hidden = !text;
  if (text) (note.firstElementChild as HTMLElement).textContent = text;
}
