import { download, filename } from "../../core/platform/files.ts";
import { nativeHost } from "../../core/platform/native-host.ts";
import { toast } from "../../core/platform/toast.ts";

const TYPE = "text/html;charset=utf-8";
const RELEASE_MS = 60_000;

/**
 * Opens a finished page for printing, or for saving as a PDF. A browser that allows no window gets the page as a file;
 * returns false then.
 */
export function printQuotePdf(html: string, title: string): boolean {
  const host = nativeHost();
  if (host?.printHtml) {
    host.printHtml(html, title);
    return true;
  }
  const address = URL.createObjectURL(new Blob([html], { type: TYPE }));
  const page = window.open(address, "_blank");
  if (page) page.addEventListener("load", () => startPrinting(page));
  else {
    download(html, `${filename(title)}.html`, TYPE);
    toast("Prohlížeč nedovolil nové okno: dokument je stažený jako soubor, vytiskni ho odtud.");
  }
  setTimeout(() => URL.revokeObjectURL(address), RELEASE_MS);
  return page !== null;
}

/** The window obeys this app's policy, which stops the page's own script: its button is wired from here. */
function startPrinting(page: Window) {
  const button = page.document.querySelector<HTMLElement>(".print-bar button");
  if (button) button.onclick = () => page.print();
  page.print();
}
