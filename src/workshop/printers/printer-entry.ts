/** What the form for a printer says, as a record, and the catalogue's entries as they fill that form. */

import { hasRoundBed, USUAL_PRINTER } from "../../core/model/bed-fit.ts";
import { timeFactorOf } from "../../core/model/nozzle.ts";
import { clamped } from "../../core/model/numbers.ts";
import { matchesQuery } from "../../core/model/text-search.ts";
import type { NewRecord, PrinterRecord } from "../../core/model/workshop-records.ts";
import type { PrinterCatalogEntry } from "../../printing/printing-interface.ts";
import { USUAL_SERVICE_HOURS } from "./maintenance.ts";

/** The fields of a printer that a person edits. */
export type PrinterEntry = Omit<
  Required<NewRecord<PrinterRecord>>,
  "isDefault" | "isTimedByNozzle" | "lastServiceHours" | "lastServiceAt"
>;

/** What the form for a new printer starts with. */
export const NEW_PRINTER: PrinterEntry = {
  ...USUAL_PRINTER,
  name: "",
  isDelta: false,
  serviceIntervalHours: USUAL_SERVICE_HOURS,
  note: "",
};

/** Empty fields are 0 here and get the usual values. */
export const enteredPrinter = (entry: PrinterEntry): PrinterEntry => ({
  ...entry,
  bedX: entry.bedX || NEW_PRINTER.bedX,
  bedY: entry.bedY || NEW_PRINTER.bedY,
  bedZ: entry.bedZ || NEW_PRINTER.bedZ,
  nozzle: entry.nozzle || NEW_PRINTER.nozzle,
  speed: clamped(entry.speed || NEW_PRINTER.speed, 20, 600),
  timeFactor: clamped(entry.timeFactor || NEW_PRINTER.timeFactor, 0.3, 3),
  accel: Math.max(0, Math.round(entry.accel)),
  serviceIntervalHours: Math.max(10, entry.serviceIntervalHours || NEW_PRINTER.serviceIntervalHours),
});

/** What the form shows of a stored printer. */
export const shownPrinter = (printer: PrinterRecord): PrinterEntry =>
  enteredPrinter({ ...printer, isDelta: hasRoundBed(printer), timeFactor: timeFactorOf(printer) });

export const findPrinters = (
  catalog: readonly PrinterCatalogEntry[],
  query: string,
  brand: string,
): PrinterCatalogEntry[] =>
  catalog.filter(
    (entry) =>
      (!brand || entry.brand === brand) &&
      matchesQuery(
        query,
        entry.brand,
        entry.brand === "Prusa" ? "Prusa Research" : "",
        entry.model,
        entry.name,
        entry.note,
      ),
  );
