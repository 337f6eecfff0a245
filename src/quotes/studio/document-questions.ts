/** What is open about the document on the desk: it stands above the sheet, and is asked before the paper leaves the house. */
import { cents, currency } from "../../core/model/money.ts";
import { cameOf, openDeposits, totalOf, withCame } from "../../core/model/orders.ts";
import type { Paper } from "../../core/model/papers.ts";
import type { QuoteRecord } from "../../core/model/workshop-records.ts";
import { trelmoAsk, trelmoChoose } from "../../core/platform/dialogs.ts";
import { button } from "../../core/platform/elements.ts";
import { run } from "../../core/platform/work-queue.ts";
import { givenNumbers } from "../../core/store/given-numbers.ts";
import type { Workshop } from "../../workshop/workshop-interface.ts";
import {
  ANSWERED,
  depositQuestion,
  excessQuestion,
  type PaperQuestion,
  saidDeposit,
  showNote,
} from "../documents/paper-questions.ts";
import type { Drafts } from "./drafts.ts";
import { isFirstOffer, otherInvoice, withDocument, withoutDeposit, withTaken } from "./pages/from-quote.ts";
import { isNextJob } from "./pages/next-job.ts";
import type { StudioDocument, TemplateId } from "./pages/studio-document.ts";
import { computeDocTotals } from "./pages/totals.ts";

interface Desk {
  readonly workshop: Workshop;
  readonly drafts: Drafts;
  /** Makes the next document of what is on the desk. */
  renumber(): void;
}

export function createDocumentQuestions({ workshop, drafts, renumber }: Desk) {
  /** The order that the document belongs to, unless somebody has written the next job over it. */
  const order = (): QuoteRecord | undefined =>
    isNextJob(drafts.document) ? undefined : workshop.quotes.find(({ id }) => id === drafts.document.quoteId);

  /** The order of whose price the document says what is left. */
  const billedOrder = () => (drafts.document.showPrices && !drafts.document.isExtra ? order() : undefined);

  function showNotes() {
    const [issued, said] = [drafts.issuedBefore(), deposit()];
    showNote("studio-issued", issued && issuedText(issued));
    showNote("studio-deposit", said?.text);
    if (said) button("studio-deposit-change").textContent = said.otherwise;
    showNote("studio-price", price()?.text);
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

  /** Whether the document says what its order costs from now on, or is about a part of it, or about something besides. */
  function price(): PaperQuestion | undefined {
    const { document } = drafts;
    const { docNumber: number, templateId, showPrices, bills, isExtra } = document;
    const { grandTotal: total } = computeDocTotals(document);
    const of = order();
    // On drafts of earlier versions a part may also be something besides.
    const isPart = bills === "part" && isExtra !== undefined;
    if (!of || !showPrices || total < 0 || isFirstOffer(document, of)) return undefined;
    const isSentPart = isPart && of.documents?.some((each) => each.number === number);
    // No part is more than the whole.
    if (isSentPart && (isExtra || total <= totalOf(of))) return undefined;
    const other = templateId === "invoice" ? otherInvoice(of, number, givenNumbers().papers) : undefined;
    const costs = totalOf(of);
    // An answer to what stood there before doesn't hold for this.
    if (costs === total && !other && bills !== "part") return undefined;
    const [was, is] = [costs, total].map((sum) => currency(sum, workshop.currencyOf(of)));
    const [title, text, whole] = other
      ? [
          "Nahrazuje tahle faktura tu předchozí?",
          `Zakázka za ${was} už má fakturu ${other.number || "bez čísla"}, tahle uvádí ${is}.`,
          "Nahrazuje",
        ]
      : ["Je to nová cena zakázky?", `Dosud platila cena ${was}, tenhle doklad uvádí ${is}.`, "Nová cena"];
    return {
      text,
      async ask() {
        const answer = await trelmoChoose(title, text, whole, "Něco jiného", "Část ceny");
        if (!answer) return undefined;
        drafts.edit({ bills: answer === whole ? "order" : "part", isExtra: answer === "Něco jiného" });
        return ANSWERED;
      },
    };
  }

  /** Somebody has typed on a paper what was paid in advance: the order knows it from now on, and its other papers, too. */
  async function noteTypedDeposit(isLeaving = false) {
    const of = billedOrder();
    const { document } = drafts;
    const { docNumber, paidDeposit: typed = 0, bills, madeFor } = document;
    // What stands nowhere else isn't replaced in silence.
    const onPaper = { isHandwritten: true };
    if (!of) return drafts.edit(onPaper);
    const isPaid = of.status === "paid";
    const { sum, wasPaid } = (!isPaid && document.notedDeposit) || { sum: 0, wasPaid: isPaid };
    // It may be for something besides, and waits until somebody has said what the paper bills.
    if (!isLeaving && price()) return drafts.edit({ ...onPaper, notedDeposit: { typed, sum, wasPaid } });
    // On a part of the price it is what has come for that part.
    const { paidAmt: known } = computeDocTotals({ ...document, paidDeposit: undefined });
    // The order may have more for it than the part is to take off.
    if (isLeaving && bills === "part" && cents(typed) < known) return;
    const paid = cents(typed) + (bills === "part" ? cameOf(of) - known : 0);
    const { papers } = givenNumbers();
    // A request that was sent since then stays open.
    const number = bills === "part" ? docNumber : (openDeposits(of, papers).at(-1)?.number ?? "");
    // What another invoice has taken off has come, even if less is taken off here.
    const other = otherInvoice(of, docNumber, papers);
    if (paid <= cameOf(of) && other && other.taken !== 0) return drafts.edit(onPaper);
    const isKept = await run(() =>
      workshop.update("quotes", of.id, (stored) => withTaken(withCame(stored, paid, number), document)),
    );
    if (drafts.document.paidDeposit !== typed) return;
    const noted = madeFor?.isIssued ? undefined : { typed, sum: sum + paid - cameOf(of), wasPaid };
    drafts.edit(isKept ? { paidDeposit: undefined, notedDeposit: noted } : onPaper);
  }

  return {
    showNotes,
    noteTypedDeposit,
    /** The paper leaves the house, and somebody has said what it bills: that is what was paid in advance, too. */
    async settleDeposit() {
      const { isExtra, bills, notedDeposit: noted, madeFor } = drafts.document;
      const of = order();
      // Whoever has said "Zaplaceno" since has counted anew.
      if (of?.status === "paid" && noted?.wasPaid === false && !isExtra)
        return drafts.edit({ paidDeposit: undefined, notedDeposit: undefined });
      // The order has got nothing of it, nor has it less because less was paid for a part.
      if (of && noted && (isExtra ? noted.sum : bills === "part" && noted.sum < 0)) {
        if (!(await run(() => workshop.update("quotes", of.id, (stored) => withoutDeposit(stored, noted))))) return;
        drafts.edit({ paidDeposit: drafts.document.paidDeposit ?? noted.typed, notedDeposit: undefined });
      }
      const { paidDeposit: typed } = drafts.document;
      if (typed !== undefined && typed !== madeFor?.paidDeposit) await noteTypedDeposit(true);
    },
    /** To be asked before the document leaves the house. */
    questions() {
      const { document } = drafts;
      const { templateId, docNumber: number } = document;
      const billed = billedOrder();
      const isCredit = computeDocTotals(document).grandTotal < 0;
      return [
        numberQuestion(),
        // What has come is known before what is left over.
        billed &&
          (depositQuestion(workshop, billed, { isFinal: templateId === "invoice", number }) ??
            excessQuestion(workshop, billed, isCredit ? withDocument(billed, document) : billed)),
        price(),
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
