/** Documents on their way into the workshop. What reads them is loaded for the first one, not at the start of the app. */
import "./inbox.css";
import { Refusal } from "../../core/model/refusal.ts";
import { filePicker } from "../../core/platform/controls.ts";
import { button } from "../../core/platform/elements.ts";
import { on } from "../../core/platform/page-events.ts";
import { run } from "../../core/platform/work-queue.ts";
import type { InboxHost } from "./inbox-results.ts";

export function setupInbox(host: InboxHost): void {
  const screen = loadedOnce(async () => (await import("./inbox-screen.ts")).createInboxScreen(host));
  const readFile = (file: File) => screen((inbox) => inbox.readFile(file));
  filePicker("inbox-pick", "inbox-file", readFile);
  filePicker("inbox-shoot", "inbox-camera", readFile);
  on("trelmo:inbox-file", ({ file }) => readFile(file));
  button("inbox-classify").addEventListener("click", () => screen((inbox) => inbox.classifyTyped()));

  const dialog = loadedOnce(async () => (await import("./invoice-dialog.ts")).createInvoiceDialog(host.stock));
  const readInvoice = (file: File) => dialog((invoice) => invoice.readFile(file));
  filePicker("invoice-pick", "invoice-file", readInvoice);
  filePicker("invoice-shoot", "invoice-camera", readInvoice);
  button("invoice-open").addEventListener("click", () => dialog((invoice) => invoice.open()));
}

/** Does something with a part of the app that is loaded by then. Without a connection the next press tries again. */
function loadedOnce<Part>(load: () => Promise<Part>): (use: (part: Part) => unknown) => void {
  let loading: Promise<Part | undefined> | undefined;
  return async (use) => {
    loading ??= run(() =>
      load().catch((cause) => {
        throw new Refusal("Čtení dokumentů se nepodařilo načíst. Zkontroluj připojení a zkus to znovu.", { cause });
      }),
    );
    const part = await loading;
    if (part) await use(part);
    else loading = undefined;
  };
}
