/** The one way to log a print. */

import { czechNumber } from "../../core/model/numbers.ts";
import { spoolPct, withUse } from "../../core/model/stock-rules.ts";
import type { ListedProject } from "../../core/model/types.ts";
import type {
  NewRecord,
  PrintLogRecord,
  PrintStatus,
  QuoteRecord,
  SpoolRecord,
} from "../../core/model/workshop-records.ts";
import { fieldsOf, option } from "../../core/platform/controls.ts";
import { byId, dialog, make, select } from "../../core/platform/elements.ts";
import { run } from "../../core/platform/work-queue.ts";
import type { ReadSlicerFile } from "../../printing/printing-interface.ts";
import { loadFinishedProjects } from "../finished-projects.ts";
import { setNotice } from "../notices.ts";
import { maybeSendWorkshopAlert, type WorkshopAlert } from "../notifications/notifications.ts";
import { printerMaintenanceInfo } from "../printers/maintenance.ts";
import { printAlert } from "../spools/spool-alerts.ts";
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
  let onSaved: LogStart["onSaved"];

  fields.onChange("spool", showPct);
  fields.onChange("status", showReason);
  // The first choice is to type it in: what stands there stays.
  source.addEventListener("change", () => apply(entries.get(source.value) ?? { job: fields.text("job") }));
  fields.onSubmit(save);
  setupLogImport(readSlicerFile, (print) => {
    const { printers } = workshop;
    const job = print.job || fields.text("job");
    apply({ ...capturedEntry(print, printers), job, grams: print.grams || grams, note: undefined, quoteId });
    return fields.number("pct");
  });

  async function openLogDialog(start: LogStart = {}) {
    showImportStatus("");
    const { spools, quotes, prints, printers } = workshop;
    const projects = await loadFinishedProjects(listProjects);
    showSources(sourceGroups({ quotes, prints, printers, projects }));
    const spoolEntries = spools.map((spool) => option(`${spool.label} · ${spoolPct(spool)} %`, spool.id));
    fill("spool", "— Bez přiřazené cívky —", spoolEntries);
    fill(
      "printer",
      "— Bez tiskárny —",
      printers.map(({ id, name }) => option(name, id)),
    );
    const spoolId = start.spoolId ?? workshop.selected()?.id ?? spools[0]?.id;
    fields.fill({ spool: spoolId, printer: workshop.selectedPrinter()?.id });
    fields.fill({ job: "", pct: 10, hours: 1, status: "ok", note: "" });
    grams = 0;
    quoteId = undefined;
    onSaved = start.onSaved;
    if (start.quote) {
      // Older quotes are not on offer, and can be logged all the same.
      if (entries.has(quoteValue(start.quote))) source.value = quoteValue(start.quote);
      apply(quoteEntry(start.quote, printers));
    } else if (start.captured) apply(capturedEntry(start.captured, printers));
    showReason();
    if (!dialog("log-dialog").open) dialog("log-dialog").showModal();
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
    const isLogged = workshop.prints.some((print) => quoteId && print.quoteId === quoteId && print.status === "ok");
    showImportStatus(isLogged ? "Tisk této zakázky už v deníku je." : "");
    showPct();
    showReason();
  }

  const chosen = <Entry extends { id: number }>(name: string, list: readonly Entry[]) =>
    list.find(({ id }) => String(id) === fields.text(name));

  function showPct() {
    if (grams) fields.fill({ pct: pctOfSpool(grams, chosen("spool", workshop.spools)) });
  }

  function showReason() {
    byId("log-reason-row").hidden = fields.text("status") !== "fail";
  }

  function enteredPrint(): NewRecord<PrintLogRecord> {
    const spool = chosen("spool", workshop.spools);
    const printer = chosen("printer", workshop.printers);
    const status = fields.text("status") as PrintStatus;
    return {
      createdAt: new Date().toISOString(),
      job: fields.text("job"),
      spoolId: spool?.id ?? null,
      spoolLabel: spool?.label ?? "",
      printerId: printer?.id ?? null,
      printerName: printer?.name ?? "",
      pct: Math.min(Math.max(fields.number("pct"), 0), 100),
      hours: fields.number("hours"),
      status,
      reason: status === "fail" ? fields.text("reason") : "",
      note: fields.text("note"),
      quoteId,
    };
  }

  async function save() {
    // After a failure the dialog stays open with what was typed.
    await run(async () => {
      const print = enteredPrint();
      await store(print, fields.isChecked("deduct"));
      dialog("log-dialog").close();
      if (print.spoolId !== null) workshop.select(print.spoolId);
      onSaved?.();
      for (const alert of alertsAfter(print)) maybeSendWorkshopAlert(alert);
      setNotice("Tisk zapsán do deníku.");
    });
  }

  /** Whole per cent would drift away from what the scales say: they count only once somebody has set them. */
  const gramsUsed = (pct: number, spool: SpoolRecord) =>
    grams && pct === pctOfSpool(grams, spool) ? grams : ((spool.net || 1000) * pct) / 100;

  /** The entry and the filament belong together: a second try must not take the filament twice. */
  const store = (print: NewRecord<PrintLogRecord>, deducts: boolean) =>
    workshop.change(["spools", "prints"], async ({ spools, prints }) => {
      const spool = deducts && print.spoolId !== null ? await spools.get(print.spoolId) : undefined;
      const isDeducted = Boolean(spool && print.pct > 0);
      const by = await prints.add({ ...print, isDeducted });
      if (!spool || !isDeducted) return;
      await spools.put(withUse(spool, { by, at: print.createdAt, grams: gramsUsed(print.pct, spool) }));
    });

  function alertsAfter({ spoolId, printerId }: NewRecord<PrintLogRecord>): WorkshopAlert[] {
    const spool = workshop.spools.find(({ id }) => id === spoolId);
    const printer = workshop.printers.find(({ id }) => id === printerId);
    const alerts = [spool && printAlert(spool, workshop.profile)];
    const service = printer && printerMaintenanceInfo(printer, workshop.prints);
    if (service?.state === "due") {
      const hours = czechNumber(service.since);
      alerts.push({
        pref: "notifyMaintenance",
        title: "🔧 Čas na údržbu tiskárny",
        body: `${printer?.name}: natištěno ${hours} h (interval ${service.interval} h).`,
        kind: `maint-${printerId}`,
      });
    }
    return alerts.filter((alert) => alert !== undefined);
  }

  return openLogDialog;
}
