/** The one way to log a print. */

import { clamped } from "../../core/model/numbers.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { spoolPct, withUse } from "../../core/model/stock-rules.ts";
import type { ListedProject } from "../../core/model/types.ts";
import type { NewRecord, PrintLogRecord, PrintStatus, QuoteRecord } from "../../core/model/workshop-records.ts";
import { fieldsOf, option } from "../../core/platform/controls.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { byId, dialog, make, ownFilament, select } from "../../core/platform/elements.ts";
import { run } from "../../core/platform/work-queue.ts";
import type { ReadSlicerFile } from "../../printing/printing-interface.ts";
import { loadFinishedProjects } from "../finished-projects.ts";
import { setNotice } from "../notices.ts";
import { maybeSendWorkshopAlert } from "../notifications/notifications.ts";
import type { Workshop } from "../workshop.ts";
import { setupLogImport, showImportStatus } from "./log-import.ts";
import {
  type CapturedEntry,
  capturedEntry,
  type LogEntry,
  pctOfSpool,
  quoteEntry,
  quoteValue,
  sourceGroups,
} from "./log-sources.ts";
import { alertsAfter, gramsTaken } from "./logged-print.ts";

const CHANGED = "Zakázka se mezitím změnila jinde. Je tohle další tisk? Zkontroluj údaje a ulož ho znovu.";

/** What the form begins with. */
export interface LogStart {
  spoolId?: number;
  quote?: QuoteRecord;
  captured?: CapturedEntry;
  /** Called once the print is in the log. */
  onSaved?(): void;
}

export type OpenLogDialog = (start?: LogStart) => Promise<void>;

export function setupLogDialog(
  workshop: Workshop,
  listProjects: () => Promise<readonly ListedProject[]>,
  readSlicerFile: ReadSlicerFile,
): OpenLogDialog {
  const fields = fieldsOf("log-form");
  const source = select("log-source");
  let entries: ReadonlyMap<string, LogEntry> = new Map();
  /** Filament of the chosen source; the percentage follows the spool while it is known. */
  let grams = 0;
  /** The order for which it was printed. */
  let quoteId: number | undefined;
  /** That order has taken what its good prints need. */
  let isTaken = false;
  /** What was known of it when the form was filled, and of all orders when they were listed. */
  let known: Pick<Workshop, "quotes" | "prints">;
  let listed: typeof known;
  let onSaved: LogStart["onSaved"];

  fields.onChange("spool", showPct);
  fields.onChange("status", showResult);
  // The first choice is to type it in: what stands there stays.
  source.addEventListener("change", () => {
    known = listed;
    apply(entries.get(source.value) ?? { job: fields.text("job") });
  });
  fields.onSubmit(save);
  setupLogImport(readSlicerFile, (print) => {
    const { printers } = workshop;
    const job = print.job || fields.text("job");
    apply({ ...capturedEntry(print, printers), job, grams: print.grams || grams, note: undefined, quoteId, isTaken });
    return fields.number("pct");
  });

  async function openLogDialog(start: LogStart = {}) {
    showImportStatus("");
    const { spools, printers } = workshop;
    showSources(sourceGroups(workshop, await loadFinishedProjects(listProjects)));
    known = listed = { quotes: workshop.quotes, prints: workshop.prints };
    const spoolEntries = spools.map((spool) => ownFilament(option(`${spool.label} · ${spoolPct(spool)} %`, spool.id)));
    fill("spool", "— Bez přiřazené cívky —", spoolEntries);
    fill(
      "printer",
      "— Bez tiskárny —",
      printers.map(({ id, name }) => option(name, id)),
    );
    const spoolId = start.spoolId ?? workshop.selected()?.id ?? spools[0]?.id;
    fields.fill({ spool: spoolId, printer: workshop.selectedPrinter()?.id });
    fields.fill({ job: "", pct: 10, hours: 1, status: "ok", note: "", deduct: true });
    grams = 0;
    quoteId = undefined;
    isTaken = false;
    onSaved = start.onSaved;
    if (start.quote) {
      // Older quotes are not on offer, and can be logged all the same.
      if (entries.has(quoteValue(start.quote))) source.value = quoteValue(start.quote);
      apply(quoteEntry(start.quote, workshop));
    } else if (start.captured) apply(capturedEntry(start.captured, printers));
    showResult();
    const box = dialog("log-dialog");
    box.dataset.for = JSON.stringify([fields.text("spool"), start.quote?.id, start.captured]);
    openDialog(box);
  }

  function showSources(groups: ReturnType<typeof sourceGroups>) {
    entries = new Map(groups.flatMap(({ sources }) => sources.map(({ value, entry }) => [value, entry])));
    const elements = groups.map(({ label, sources }) => {
      const group = make("optgroup");
      group.label = label;
      group.append(...sources.map(({ text, value }) => new Option(text, value)));
      return group;
    });
    source.replaceChildren(new Option("— Zadat ručně —", ""), ...elements);
    byId("log-source-row").hidden = groups.length === 0;
  }

  function fill(name: string, none: string, options: readonly HTMLOptionElement[]) {
    (fields.form.elements.namedItem(name) as HTMLSelectElement).replaceChildren(new Option(none, ""), ...options);
  }

  function apply(entry: LogEntry) {
    const { job, spoolId, printerId, pct, hours, status, note } = entry;
    fields.fill({ job });
    if (workshop.spools.some(({ id }) => id === spoolId)) fields.fill({ spool: spoolId });
    if (workshop.printers.some(({ id }) => id === printerId)) fields.fill({ printer: printerId });
    if (pct !== undefined) fields.fill({ pct });
    if (hours && hours > 0) fields.fill({ hours });
    if (status) fields.fill({ status });
    if (note !== undefined) fields.fill({ note });
    grams = entry.grams && entry.grams > 0 ? entry.grams : 0;
    quoteId = entry.quoteId;
    isTaken = entry.isTaken === true;
    showImportStatus("");
    showPct();
    showResult();
  }

  const chosen = <Entry extends { id: number }>(name: string, list: readonly Entry[]) =>
    list.find(({ id }) => String(id) === fields.text(name));

  function showPct() {
    if (grams) fields.fill({ pct: pctOfSpool(grams, chosen("spool", workshop.spools)) });
  }

  function showResult() {
    byId("log-reason-row").hidden = fields.text("status") !== "fail";
    // The end of an order takes nothing for prints that failed.
    const isCovered = isTaken && fields.text("status") === "ok";
    fields.follow({ deduct: !isCovered });
    const told = "Za tuhle zakázku se už filament odečítal. Tisklo se ještě něco? Uprav spotřebu a zaškrtni odečtení.";
    if (isTaken) showImportStatus(isCovered ? told : "");
  }

  function enteredPrint(): NewRecord<PrintLogRecord> {
    const { text, number } = fields;
    const spool = chosen("spool", workshop.spools);
    const printer = chosen("printer", workshop.printers);
    const status = text("status") as PrintStatus;
    return {
      createdAt: new Date().toISOString(),
      job: text("job"),
      spoolId: spool?.id ?? null,
      spoolLabel: spool?.label ?? "",
      printerId: printer?.id ?? null,
      printerName: printer?.name ?? "",
      pct: clamped(number("pct"), 0, 100),
      hours: number("hours"),
      status,
      reason: status === "fail" ? text("reason") : "",
      note: text("note"),
      quoteId,
    };
  }

  async function save() {
    // After a failure the dialog stays open with what was typed.
    await run(async () => {
      const print = enteredPrint();
      await store(print, { isWanted: fields.isChecked("deduct"), grams }).catch(showOrder);
      dialog("log-dialog").close();
      if (print.spoolId !== null) workshop.select(print.spoolId);
      onSaved?.();
      for (const alert of alertsAfter(print, workshop)) maybeSendWorkshopAlert(alert);
      setNotice("Tisk zapsán do deníku.");
    });
  }

  /** After a failure the form follows what has become of the order. */
  function showOrder(error: unknown) {
    known = { quotes: workshop.quotes, prints: workshop.prints };
    const order = known.quotes.find(({ id }) => id === quoteId);
    isTaken = order !== undefined && quoteEntry(order, workshop).isTaken === true;
    showResult();
    throw error;
  }

  /** Grows with each good print of the order that is logged, and with its end. */
  const progressIn = ({ quotes, prints }: typeof known) =>
    prints.filter((print) => print.quoteId === quoteId && print.status === "ok").length +
    quotes.filter(({ id, finished }) => id === quoteId && finished).length;

  /** The entry and the filament belong together: a second try must not take the filament twice. */
  const store = (print: NewRecord<PrintLogRecord>, deduction: Parameters<typeof gramsTaken>[2]) =>
    workshop.change(["spools", "prints", "quotes"], async ({ spools, prints, quotes }) => {
      const order = quoteId !== undefined && print.status === "ok" && (await quotes.get(quoteId));
      // It may be the very print that somebody has logged elsewhere since the form was filled.
      if (order && progressIn({ quotes: [order], prints: await prints.getAll() }) > progressIn(known)) {
        throw new Refusal(CHANGED);
      }
      const spool = print.spoolId === null ? undefined : await spools.get(print.spoolId);
      const taken = gramsTaken(print.pct, spool, deduction);
      const by = await prints.add({ ...print, grams: taken, isDeducted: taken > 0 });
      if (spool && taken > 0) await spools.put(withUse(spool, { by, at: print.createdAt, grams: taken }));
    });

  return openLogDialog;
}
