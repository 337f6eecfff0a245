import { PRINTER_TABLE } from "./printer-table.ts";
import type { PrinterCatalogEntry } from "./printing-interface.ts";

/** Commercial printers, from which the form of one's own printer is filled in. */
export const printerCatalog: readonly PrinterCatalogEntry[] = PRINTER_TABLE.flatMap(([brand, rows]) =>
  rows.map(([model, watts, wearPerHour, bedX, bedY, bedZ, note, nozzle = 0.4]) => {
    return { brand, model, name: `${brand} ${model}`, watts, wearPerHour, bedX, bedY, bedZ, nozzle, note };
  }),
);

export const printerBrands: readonly string[] = PRINTER_TABLE.map(([brand]) => brand).sort(
  new Intl.Collator("cs").compare,
);
