/** What the app already knows of a print that is about to be logged. */
import { czechNumber, rounded } from "../../core/model/numbers.ts";
import { filamentLeft, newestFirst, piecesOf, shownStatus } from "../../core/model/orders.ts";
import { joined, projectText } from "../../core/model/phrases.ts";
import { fold } from "../../core/model/text-search.ts";
import { labelOf, quoteStatusLabels, statusLabels } from "../../core/model/workshop-labels.ts";
import type {
  PrinterRecord,
  PrintLogRecord,
  PrintStatus,
  QuoteRecord,
  SpoolRecord,
} from "../../core/model/workshop-records.ts";
import type { FinishedProject } from "../finished-projects.ts";
import type { Workshop } from "../workshop.ts";

/** What fills the form. Missing fields stay as they are. */
export interface LogEntry {
  readonly job: string;
  readonly spoolId?: number | null | undefined;
  readonly printerId?: number | null | undefined;
  /** The share of the spool follows from the filament, whichever spool is chosen. */
  readonly grams?: number | undefined;
  readonly pct?: number | undefined;
  readonly hours?: number | undefined;
  readonly status?: PrintStatus | undefined;
  readonly note?: string | undefined;
  readonly quoteId?: number | undefined;
  /** The order has taken all its filament off the stock. */
  readonly isTaken?: boolean;
}

/** A print reported by a printer's app, a file or a notification. */
export interface CapturedEntry {
  readonly job?: string;
  readonly brand?: string;
  readonly status?: string;
  readonly hours?: number;
  readonly grams?: number;
}

type Known = Pick<Workshop, "prints" | "spools" | "printers">;

/** What is on offer, each with its kind and id as its value. */
export function sourceGroups(known: Known & Pick<Workshop, "quotes">, projects: readonly FinishedProject[]) {
  const { quotes, prints } = known;
  const groups = [
    {
      label: "Hotové nabídky",
      sources: ranked(quotes)
        .slice(0, 20)
        .map((quote) => ({ value: quoteValue(quote), text: quoteText(quote), entry: quoteEntry(quote, known) })),
    },
    {
      label: "Hotové 3D projekty",
      sources: projects.slice(0, 25).map((project) => ({
        value: `project:${project.id}`,
        text: projectText(project),
        entry: { job: project.name },
      })),
    },
    {
      label: "Opakovat předchozí tisk",
      sources: repeatable(prints)
        .slice(0, 10)
        .map((print) => ({ value: `print:${print.id}`, text: printText(print), entry: printEntry(print) })),
    },
  ];
  return groups.filter(({ sources }) => sources.length > 0);
}

export const quoteValue = ({ id }: QuoteRecord): string => `quote:${id}`;

/** The quotes that most likely wait for a print come first. */
function ranked(quotes: readonly QuoteRecord[]): QuoteRecord[] {
  const ranks: Readonly<Partial<Record<string, number>>> = { approved: 0, paid: 1, sent: 2 };
  const rank = ({ status }: QuoteRecord) => ranks[status] ?? 3;
  return newestFirst(quotes).sort((a, b) => rank(a) - rank(b));
}

const timesPieces = (quote: QuoteRecord) => (piecesOf(quote) > 1 ? ` (${piecesOf(quote)}×)` : "");

const quoteText = (quote: QuoteRecord) =>
  joined(
    `${quote.job?.job || "Nabídka"}${timesPieces(quote)}`,
    labelOf(quoteStatusLabels, shownStatus(quote)) ?? quoteStatusLabels.draft,
    quote.cost?.used > 0 && `${czechNumber(quote.cost.used)} g`,
  );

/** What is left of the order to print. */
export function quoteEntry(quote: QuoteRecord, known: Known): LogEntry {
  const { job, meta, spool, cost } = quote;
  const [next] = filamentLeft(quote, known);
  const share = next && cost?.used > 0 ? next.grams / cost.used : 1;
  const printer = known.printers.find(({ id, name }) => id === meta?.printerId || name === meta?.printerName);
  return {
    job: `${job?.job ?? ""}${timesPieces(quote)}`,
    spoolId: next?.spoolId ?? spool?.id,
    printerId: printer?.id,
    grams: next?.grams ?? cost?.used,
    hours: rounded((job?.hours || 0) * piecesOf(quote) * share, 1),
    note: job?.client ? `Zákazník: ${job.client}` : "",
    quoteId: quote.id,
    isTaken: !next && cost?.used > 0,
  };
}

/** Successful prints, each job once. */
function repeatable(prints: readonly PrintLogRecord[]): PrintLogRecord[] {
  const seen = new Set<string>();
  return newestFirst(prints).filter(({ status, job }) => {
    const name = fold(job);
    if (status !== "ok" || !job || seen.has(name)) return false;
    seen.add(name);
    return true;
  });
}

const printText = ({ job, pct, hours }: PrintLogRecord) =>
  joined(job, pct > 0 && `${pct} %`, hours > 0 && `${czechNumber(hours)} h`);

const printEntry = ({ job, spoolId, printerId, pct, hours, note }: PrintLogRecord): LogEntry => ({
  job,
  spoolId,
  printerId,
  pct,
  hours,
  note: note ?? "",
});

export function capturedEntry(captured: CapturedEntry, printers: readonly PrinterRecord[]): LogEntry {
  const { job = "", brand = "", status = "", hours, grams } = captured;
  const printer = fold(brand) ? printers.find(({ name }) => fold(name).includes(fold(brand))) : undefined;
  return {
    job,
    hours,
    grams,
    printerId: printer?.id,
    status: labelOf(statusLabels, status) ? (status as PrintStatus) : undefined,
    note: brand ? `Zachyceno z oznámení (${brand})` : "",
  };
}

/** The share of a whole spool that so much filament takes, in whole per cent. */
export function pctOfSpool(grams: number, spool: Pick<SpoolRecord, "net"> | undefined): number {
  const net = Math.max(100, spool?.net || 1000);
  return Math.min(Math.max(Math.round((grams / net) * 100), 1), 100);
}
