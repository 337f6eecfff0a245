/** Documents on their way into the workshop. What reads them is loaded for the first one, not at the start of the app. */
import "./inbox.css";
import { attempt } from "../../core/platform/attempt.ts";
import { filePicker } from "../../core/platform/controls.ts";
import { button } from "../../core/platform/elements.ts";
import { loadedOnce } from "../../core/platform/loaded-once.ts";
import { on } from "../../core/platform/page-events.ts";
import { unlessAborted } from "../../core/platform/waiting.ts";
import type { InboxHost } from "./inbox-results.ts";

const failure = "Čtení dokumentů se nepodařilo načíst. Zkontroluj připojení a zkus to znovu.";

interface InboxRoomHost extends Omit<InboxHost, "stock"> {
  stock(): Promise<InboxHost["stock"]>;
}

export function setupInbox(host: InboxRoomHost): void {
  const screen = later(async () => {
    const [{ createInboxScreen }, stock] = await Promise.all([import("./inbox-screen.ts"), host.stock()]);
    return createInboxScreen({ ...host, stock });
  });
  const readFile = (file: File) => screen((inbox) => inbox.readFile(file));
  filePicker("inbox-pick", "inbox-file", readFile);
  filePicker("inbox-shoot", "inbox-camera", readFile);
  on("trelmo:inbox-file", ({ file }) => readFile(file));
  button("inbox-classify").onclick = () => screen((inbox) => inbox.classifyTyped());

  const dialog = later(async () => {
    const [{ createInvoiceDialog }, stock] = await Promise.all([import("./invoice-dialog.ts"), host.stock()]);
    return createInvoiceDialog(stock);
  });
  const readInvoice = (file: File) => dialog((invoice) => invoice.readFile(file));
  filePicker("invoice-pick", "invoice-file", readInvoice);
  filePicker("invoice-shoot", "invoice-camera", readInvoice);
  button("invoice-open").onclick = () => dialog((invoice) => invoice.open());
}

/** Does something with a part of the app once that is loaded. */
function later<Part>(load: () => Promise<Part>): (use: (part: Part) => unknown) => Promise<void> {
  const part = loadedOnce(load, { failure });
  return async (use) => {
    const loaded = await attempt((signal) => unlessAborted(part(), signal), "Načítám čtení dokumentů…");
    if (loaded) await use(loaded);
  };
}
