import { PRINTER_TABLE } from "./printer-table.ts";

/** Commercial printers, from which the form of one's own printer is filled in. Their usual wear is in crowns. */
export const printerCatalog = Object.entries(PRINTER_TABLE).flatMap(([brand, rows]) =>
  rows.map(([model, watts, wearPerHour, bedX, bedY, bedZ, speed, note, nozzle = 0.4, kind]) => {
    const name = `${brand} ${model}`;
    const isDelta = kind === "delta";
    return { brand, model, name, watts, wearPerHour, bedX, bedY, bedZ, speed, nozzle, isDelta, note };
  }),
);

export const printerBrands: readonly string[] = Object.keys(PRINTER_TABLE).sort(new Intl.Collator("cs").compare);
