/** What the print dialog says about a model before it is printed. */
import { type ActivePrinter, checkBedFit } from "../core/model/bed-fit.ts";
import { czechNumber, rounded } from "../core/model/numbers.ts";
import type { CheckRow } from "../core/platform/check-rows.ts";
import type { InspectReport } from "../editor/editor-interface.ts";
import type { SpoolStock } from "./spool-stock.ts";

interface ModelChecks {
  readonly rows: readonly CheckRow[];
  /** False when the model has errors or doesn't fit the printer. */
  readonly printable: boolean;
}

/** `supports` are the rows that tell whether it needs any. */
export function modelChecks(
  { errors, warnings, dimensions: [x, y, z] }: InspectReport,
  printer: ActivePrinter | undefined,
  supports: readonly CheckRow[],
): ModelChecks {
  const fit = checkBedFit(x, y, z, printer);
  const [width, height, depth] = [x, y, z].map((size) => String(rounded(size, 1)).replace(".", ","));
  const level = { none: "warn", ok: "ok", warn: "bad" } as const;
  return {
    rows: [
      ...errors.map((text): CheckRow => ({ level: "bad", text })),
      { level: level[fit.level], text: `${width} × ${depth} mm, výška ${height} mm · ${fit.text}` },
      ...supports,
      ...warnings.map((text): CheckRow => ({ level: "warn", text })),
    ],
    printable: !errors.length && fit.fits,
  };
}

/** What a print takes. */
export interface PrintFigures {
  readonly minutes: number;
  readonly grams: number;
  readonly meters: number;
  readonly layerHeight: number;
  readonly infillPct: number;
  /** Known from G-code. */
  readonly isSliced: boolean;
}

export function estimateText({ grams, meters, ...print }: PrintFigures, material: string): string {
  const minutes = Math.round(print.minutes);
  const time = minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`;
  const figures = `${time} · ${rounded(grams, 1)} g ${material} (${meters} m) při vrstvě ${czechNumber(print.layerHeight)} mm a ${print.infillPct} % výplně.`;
  return print.isSliced
    ? `Podle G-code: ${figures}`
    : `Odhad: ${figures} Platí pro běžný slicer, offline slicer ukáže čas svého G-code.`;
}

/** Undefined for a workshop without any spool. */
export function stockRow(grams: number, material: string, stock: SpoolStock | undefined): CheckRow | undefined {
  if (!stock?.any) return undefined;
  const needed = rounded(grams, 1);
  const left = Math.round(stock.grams);
  if (stock.grams >= needed) return { level: "ok", text: `Na skladě je ${left} g ${material} – stačí.` };
  if (stock.grams > 0) {
    return { level: "warn", text: `Na skladě je jen ${left} g ${material}, potřeba ~${needed} g.` };
  }
  return { level: "bad", text: `Na skladě nemáš žádný ${material}.` };
}
