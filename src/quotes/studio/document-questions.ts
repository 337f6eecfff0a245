/** What is open about the document on the desk: it stands above the sheet, and is asked before the paper leaves the house. */
import { type Currency, cents, currency } from "../../core/model/money.ts";
import { lastDeposit, type PaperSum, totalOf } from "../../core/model/orders.ts";
import type { Paper } from "../../core/model/papers.ts";
import type { QuoteRecord } from "../../core/model/workshop-records.ts";
import { trelmoAsk, trelmoChoose } from "../../core/platform/dialogs.ts";
import { button, byId } from "../../core/platform/elements.ts";
import { givenNumbers } from "../../core/store/given-numbers.ts";
import type { Workshop } from "../../workshop/workshop-interface.ts";
import {
  ANSWERED,
  depositQuestion,
  otherSum,
  type PaperQuestion,
  saidDeposit,
  sayPaid,
} from "../documents/paper-questions.ts";
import type { Drafts } from "./drafts.ts";
import { leftToTake, standingInvoice, sumOn } from "./pages/from-quote.ts";
import { isNextJob } from "./pages/next-job.ts";
import type { StudioDocument, TemplateId } from "./pages/studio-document.ts";
import { computeDocTotals } from "./pages/totals.ts";

interface Desk {
  readonly workshop: Workshop;
  readonly drafts: Drafts;
  currencyCode(): Currency;
  /** Makes the next document of what is on the desk. */
  renumber(): void;
}

export function createDocumentQuestions({ workshop, drafts, currencyCode, renumber }: Desk) {
  /** The order that the document belongs to, unless somebody has written the next job over it. */
  const order = (): QuoteRecord | undefined =>
    isNextJob(drafts.document) ? undefined : workshop.quotes.find(({ id }) => id === drafts.document.quoteId);

  /** The order of whose price the document says what is left. */
  function billedOrder(): QuoteRecord | undefined {
    const { showPrices, isExtra } = drafts.document;
    return showPrices && !isExtra ? order() : undefined;
  }

  function showNotes() {
    const [issued, said, sum] = [drafts.issuedBefore(), deposit(), sumOn(drafts.document)];
    showNote("studio-issued", issued && issuedText(issued));
    showNote("studio-second", issued ? undefined : invoicedBefore()?.text);
    showNote("studio-deposit", said?.text);
    if (said) button("studio-deposit-change").textContent = said.otherwise;
    const of = order();
    showNote("studio-sum", of && sum && otherSum(of, sum, currencyCode()));
  }

  const deposit = () => {
    const of = billedOrder();
    return of && saidDeposit(workshop, of);
  };

  button("studio-deposit-change").onclick = () => void deposit()?.change();
  button("studio-renumber").onclick = renumber;

  /** Two documents must not leave the house under one number, whichever device or window they come from. */
  function numberQuestion(): PaperQuestion | undefined {
    const issued = drafts.issuedBefore();
    if (!issued) return undefined;
    const text = `${issuedText(issued)} Je tohle nový doklad, nebo oprava toho prvního?`;
    return {
      text,
      async ask() {
        const answer = await trelmoChoose("Číslo už je vydané", text, "Nový doklad", "Oprava");
        if (answer === "Nový doklad") renumber();
        return answer && ANSWERED;
      },
    };
  }

  /** The order's invoice from before this one. */
  function invoicedBefore() {
    const { docNumber, templateId } = drafts.document;
    const of = templateId === "invoice" ? billedOrder() : undefined;
    const before = of && standingInvoice(of, docNumber, givenNumbers().papers);
    if (!before) return undefined;
    const text = `Zakázku už účtuje faktura ${before.number || "bez čísla"}.`;
    return { of, before, text };
  }

  /** Asked where money depends on it: what has come is taken off once, and another sum is the order's new price or comes on top. */
  function secondQuestion(): PaperQuestion | undefined {
    const [{ docNumber, replaces, isPaid }, sum] = [drafts.document, sumOn(drafts.document)];
    const second = invoicedBefore();
    if (!second || !sum || second.before.number === replaces) return undefined;
    const { of, before, text } = second;
    // A later deposit may have come since.
    const left = before.taken ? leftToTake(of, docNumber) : 0;
    const isTaking = isPaid || computeDocTotals(drafts.document).paidAmt > left;
    if (!isTaking && sum.total === totalOf(of)) return undefined;
    return {
      text,
      async ask() {
        const answer = await trelmoChoose("Nahrazuje tahle faktura tu první?", text, "Nahrazuje", "Je další");
        if (answer === "Nahrazuje") drafts.edit({ replaces: before.number });
        if (answer === "Je další") drafts.edit({ isExtra: true, paidDeposit: left / 100 });
        return answer && ANSWERED;
      },
    };
  }

  /** What is invoiced besides what a paid order was to cost may be paid, too, or not. */
  function extraQuestion(of: QuoteRecord, { number, total }: PaperSum): PaperQuestion | undefined {
    const { templateId, isPaid } = drafts.document;
    const price = totalOf(of);
    const isReprint = of.documents?.some((each) => each.number === number) && !drafts.issuedBefore();
    if (templateId !== "invoice" || !isPaid || total === 0 || total === price || isReprint) return undefined;
    const [paid, now] = [price, total].map((sum) => currency(sum, currencyCode()));
    const text = `Zakázka za ${paid} je zaplacená, tenhle doklad uvádí ${now}.`;
    return {
      text,
      async ask() {
        const answer = await trelmoChoose("Je zaplacený i tenhle doklad?", text, "Zaplacený", "Nezaplacený");
        const isExtra = answer === "Nezaplacený";
        if (isExtra) drafts.edit({ isExtra, isPaid: false, paidDeposit: total > price ? price / 100 : 0 });
        return answer && ANSWERED;
      },
    };
  }

  return {
    showNotes,
    /** Somebody has typed on a paper what was paid in advance: the order's other papers must ask for the same rest. */
    noteTypedDeposit() {
      const of = billedOrder();
      const { docNumber, paidDeposit = 0, orderDeposit = 0 } = drafts.document;
      const paid = cents(paidDeposit);
      const { papers } = givenNumbers();
      const { number = docNumber } = (of && lastDeposit(of, papers)) ?? {};
      // What another invoice has taken off has come, even if less is taken off here.
      if (of && (paid > orderDeposit || (standingInvoice(of, docNumber, papers)?.taken ?? 0) === 0))
        void sayPaid(workshop, of.id, { number, paid });
    },
    /** To be asked before the document leaves the house. */
    questions() {
      const [of, billed, sum] = [order(), billedOrder(), sumOn(drafts.document)];
      const { templateId, docNumber: number } = drafts.document;
      return [
        numberQuestion(),
        billed && depositQuestion(workshop, billed, { isFinal: templateId === "invoice", number }),
        secondQuestion(),
        of && sum && extraQuestion(of, sum),
      ];
    },
    /** Before another document takes the place of the template's last one. */
    replacing: (templateId: TemplateId) => replaceQuestion(drafts.handwritten(templateId)),
  };
}

/** What somebody has written, and nobody has got yet, isn't replaced in silence. */
function replaceQuestion(written: StudioDocument | undefined): PaperQuestion | undefined {
  if (!written) return undefined;
  const { docNumber, customerName, subject } = written;
  const text = `Co je teď na dokladu ${docNumber} („${customerName || subject}“), ještě nebylo vytištěné ani stažené.`;
  const ask = async () => ((await trelmoAsk("Nahradit rozepsaný doklad?", text, "Nahradit")) ? ANSWERED : undefined);
  return { text, ask };
}

const issuedText = ({ number, issued }: Paper) =>
  issued?.to ? `Číslo ${number} už má vydaný doklad pro „${issued.to}“.` : `Číslo ${number} už má vydaný doklad.`;

function showNote(id: string, text: string | undefined) {
  const note = byId(id);
  note.hidden = !text;
  if (text) (note.firstElementChild as HTMLElement).textContent = text;
}
