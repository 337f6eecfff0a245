/** What the app may ask of this computer. */
import type { IncomingMessage } from "node:http";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import {
  isLeftWaiting,
  isPrinterKind,
  printerAddress,
  refusalOf,
  sendToPrinter,
} from "../../src/printing/printer-request.ts";
import { keepBackup } from "./backups.ts";
import { receiveFile } from "./received-file.ts";
import type { CompanionSettings } from "./settings.ts";
import { createSlicer } from "./slicer.ts";

export interface Answer {
  readonly status: number;
  /** Sent as JSON. An `error` is shown to the person. */
  readonly content?: Readonly<Record<string, unknown>>;
}

interface Service {
  /** The content type that it takes. */
  readonly type: string;
  answer(request: IncomingMessage): Promise<Answer>;
}

const refusal = (status: number, error: string): Answer => ({ status, content: { error } });

export function createServices(settings: CompanionSettings): ReadonlyMap<string, Service> {
  const { backupFolder, backupsKept, printFolder } = settings;
  const slicer = createSlicer(settings.slicer);

  async function backUp(request: IncomingMessage): Promise<Answer> {
    try {
      return { status: (await keepBackup(request, backupFolder, backupsKept)) ? 204 : 400 };
    } catch (error) {
      throw new Error(`The backup to ${backupFolder} failed: ${(error as Error).message}`);
    }
  }

  /** The app tells every host the account's token. Nothing here needs it, so it is not kept. */
  async function forgetKey(request: IncomingMessage): Promise<Answer> {
    request.resume();
    return { status: 204 };
  }

  async function openInSlicer(request: IncomingMessage): Promise<Answer> {
    const name = fileName(request, "3mf");
    if (!name) return refusal(400, "Neplatný název souboru.");
    const path = join(printFolder, name);
    try {
      await receiveFile(request, path);
    } catch (error) {
      console.error(new Date().toISOString(), (error as Error).message);
      return refusal(
        500,
        `Model se nepodařilo uložit jako ${path}. Zavři ho v ostatních programech a zkontroluj místo na disku.`,
      );
    }
    try {
      return { status: 200, content: (await slicer.open(path)) ? { opened: true } : { opened: false, path } };
    } catch {
      return refusal(502, `Slicer se nepodařilo spustit. Otevři v něm soubor ${path}`);
    }
  }

  async function passToPrinter(request: IncomingMessage): Promise<Answer> {
    const { "x-printer-kind": kind, "x-printer-key": key, "x-printer-start": start } = request.headers;
    const url = printerAddress(String(request.headers["x-printer-url"]));
    const name = fileName(request, "gcode");
    if (!name) return refusal(400, "Neplatný název souboru.");
    if (!isPrinterKind(kind) || !url) return refusal(400, "Neplatný typ nebo adresa tiskárny.");
    const gcode = await buffer(request);
    // Whoever stops the sending in the app must not find the printer running.
    const stopping = new AbortController();
    const stop = () => stopping.abort();
    request.socket.once("close", stop);
    try {
      const printer = { kind, url, key: String(key ?? ""), start: start === "1" };
      const answer = await sendToPrinter(printer, gcode, name, stopping.signal);
      const refused = refusalOf(answer);
      if (refused) return refusal(502, refused);
      return (await isLeftWaiting(answer)) ? { status: 200, content: { isWaiting: true } } : { status: 204 };
    } catch {
      return refusal(504, "Tiskárna neodpovídá. Zkontroluj, že je zapnutá a že její adresa platí.");
    } finally {
      request.socket.off("close", stop);
    }
  }

  return new Map([
    ["/__quomar/backup", { type: "application/json", answer: backUp }],
    ["/__quomar/sync-key", { type: "application/json", answer: forgetKey }],
    ["/__quomar/print", { type: "model/3mf", answer: openInSlicer }],
    ["/__quomar/printer-upload", { type: "text/plain", answer: passToPrinter }],
  ]);
}

/** The name that the app gave the file, if it can't lead out of a folder: letters, digits, "_" and "-" before its ending. */
function fileName(request: IncomingMessage, ending: string): string | undefined {
  try {
    const name = decodeURIComponent(String(request.headers["x-file-name"]));
    const [start, rest, ...more] = name.split(".");
    return /^[\p{L}\p{Nd}_-]{1,90}$/u.test(start ?? "") && rest === ending && !more.length ? name : undefined;
  } catch {
    return undefined;
  }
}
