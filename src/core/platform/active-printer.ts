import { type ActivePrinter, hasRoundBed, UNKNOWN_BED, USUAL_PRINTER } from "../model/bed-fit.ts";
import { timeFactorOf } from "../model/nozzle.ts";
import { readStored, removeSetting, writeSetting } from "./key-value.ts";

export const ACTIVE_PRINTER_KEY = "trelmo-active-printer";

/** Keeps the workshop's default printer at hand for every tool; undefined means that there is none. */
export function saveActivePrinter(printer: (Partial<ActivePrinter> & { readonly note?: string }) | undefined): void {
  if (!printer) {
    removeSetting(ACTIVE_PRINTER_KEY);
    return;
  }
  const number = (
    field: Exclude<keyof ActivePrinter, "id" | "name" | "isDelta" | "isTimedByNozzle">,
    otherwise: number,
  ) => Number(printer[field]) || otherwise;
  const active: Partial<ActivePrinter> = {
    ...(printer.id === undefined ? {} : { id: printer.id }),
    ...(printer.name === undefined ? {} : { name: printer.name }),
    bedX: number("bedX", UNKNOWN_BED),
    bedY: number("bedY", UNKNOWN_BED),
    bedZ: number("bedZ", UNKNOWN_BED),
    speed: number("speed", USUAL_PRINTER.speed),
    timeFactor: number("timeFactor", 1),
    accel: number("accel", 0),
    watts: number("watts", 0),
    wearPerHour: number("wearPerHour", 0),
    nozzle: number("nozzle", USUAL_PRINTER.nozzle),
    ...(hasRoundBed(printer) && { isDelta: true }),
    ...(printer.isTimedByNozzle && { isTimedByNozzle: true }),
  };
  writeSetting(ACTIVE_PRINTER_KEY, JSON.stringify(active));
}

export function loadActivePrinter(): ActivePrinter | undefined {
  const printer = readStored(ACTIVE_PRINTER_KEY) as ActivePrinter | undefined;
  const isKnown = printer?.name && [printer.bedX, printer.bedY, printer.bedZ].every((size) => Number(size) > 0);
  return isKnown ? { ...printer, timeFactor: timeFactorOf(printer) } : undefined;
}
