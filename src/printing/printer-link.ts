/** The printer in the local network that this device sends to. */
import type { ActivePrinter } from "../core/model/bed-fit.ts";
import { readFields, readSetting, writeSetting } from "../core/platform/key-value.ts";
import { readSecret, writeSecret } from "../core/store/secrets.ts";
import { isPrinterKind, type PrinterKind } from "./printer-request.ts";

interface PrinterLink {
  readonly kind: PrinterKind | "";
  /** As typed. */
  readonly url: string;
  readonly start: boolean;
}

const LINK = "trelmo-printer-link";
const KEY = "printer-key";
const PRINTERS = "trelmo-printer-at";

export function readPrinterLink(): PrinterLink {
  const { kind, url, start } = storedLink();
  return { kind: isPrinterKind(kind) ? kind : "", url: typeof url === "string" ? url : "", start: start !== false };
}

/** Earlier versions kept the key beside the address, for everyone to read. It leaves that place once it is safe. */
export async function readPrinterKey(): Promise<string> {
  const { key, ...link } = storedLink();
  if (key === undefined) return readSecret(KEY);
  await writeSecret(KEY, String(key));
  writeSetting(LINK, JSON.stringify(link));
  return String(key);
}

export const savePrinterKey = (key: string): Promise<void> => writeSecret(KEY, key);

export function savePrinterLink(link: PrinterLink): void {
  // A key that could not be moved yet stays.
  const { key } = storedLink();
  writeSetting(LINK, JSON.stringify({ ...link, key }));
}

const storedLink = () => readFields(LINK);

/** The printer for which an address was last sent G-code; undefined when nobody knows. */
export const printerAt = (address: string) => readFields(PRINTERS)[address] as ActivePrinter | undefined;

export function notePrinterAt(address: string, printer: ActivePrinter | undefined): void {
  if (printer) writeSetting(PRINTERS, JSON.stringify({ ...readFields(PRINTERS), [address]: printer }));
}

/** Earlier versions noted nothing: what they have sent is taken to be for the printer that is the default one at the first start. */
export function notePrinterBefore(address: string, printer: ActivePrinter | undefined): void {
  if (readSetting(PRINTERS) === null) notePrinterAt(address, printer);
}
