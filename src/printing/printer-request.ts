/** How a printer in the local network takes a file. The page and the desktop companion speak to it the same way. */
import { timeLimit } from "../core/platform/waiting.ts";

export interface NetworkPrinter {
  readonly kind: PrinterKind;
  readonly url: string;
  /** Empty when the printer asks for none. */
  readonly key: string;
  /** Printing starts as soon as the file is there. */
  readonly start: boolean;
}

export type PrinterKind = "octoprint" | "moonraker";

const UPLOAD_PATHS: Readonly<Record<PrinterKind, string>> = {
  octoprint: "/api/files/local",
  moonraker: "/server/files/upload",
};

export const isPrinterKind = (kind: unknown): kind is PrinterKind =>
  typeof kind === "string" && Object.hasOwn(UPLOAD_PATHS, kind);

/** The printer's address without what must not precede a path; undefined for anything but a web address. */
export function printerAddress(typed: string): string | undefined {
  if (!/^https?:\/\//i.test(typed.trim())) return undefined;
  try {
    const { origin, pathname } = new URL(typed);
    return (origin + pathname).replace(/\/+$/, "");
  } catch {
    return undefined;
  }
}

const TIME_LIMIT = 120_000;

/** Fails when no answer comes at all; `refusalOf` tells what an answer means. `way` says how a browser reaches the printer. */
export function sendToPrinter(
  { kind, url, key, start }: NetworkPrinter,
  gcode: BlobPart,
  name: string,
  signal?: AbortSignal,
  way: RequestInit = {},
) {
  const form = new FormData();
  form.append("file", new Blob([gcode], { type: "text/plain" }), name);
  form.append("print", String(start));
  if (kind === "octoprint" && start) form.append("select", "true");
  return fetch(url + UPLOAD_PATHS[kind], {
    ...way,
    method: "POST",
    body: form,
    headers: key ? { "X-Api-Key": key } : {},
    // Followed, an upload would turn into a harmless question, and its answer would read as success.
    redirect: "manual",
    signal: timeLimit(TIME_LIMIT, signal),
  });
}

/** Whether a printer that was to start at once says that it didn't, for instance because it prints something else. */
export async function isLeftWaiting(answer: Response): Promise<boolean> {
  const told = await answer.json().catch(() => undefined);
  const { effectivePrint, print_started: hasStarted } = told?.result ?? told ?? {};
  return (effectivePrint ?? hasStarted) === false;
}

export function refusalOf({ ok, status, type, headers }: Response): string | undefined {
  // A router, or the login of a public network, answers an upload with its own page and says that all is well.
  if (ok && headers.get("Content-Type")?.startsWith("text/html"))
    return "Na téhle adrese neodpověděla tiskárna, ale webová stránka. Zkontroluj adresu tiskárny.";
  if (ok) return undefined;
  return type === "opaqueredirect" || (status >= 300 && status < 400)
    ? "Tiskárna odkazuje na jinou adresu. Zadej tu, na které opravdu je (třeba s https://)."
    : `Tiskárna odpověděla HTTP ${status}.`;
}
