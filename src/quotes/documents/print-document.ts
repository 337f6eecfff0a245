import { download, filename } from "../../core/platform/files.ts";
import { inLanguage } from "../../core/platform/i18n.ts";
import { nativeHost } from "../../core/platform/native-host.ts";
import { toast } from "../../core/platform/toast.ts";

const TYPE = "text/html;charset=utf-8";
const RELEASE_MS = 60_000;
const LOOK_MS = 50;

/** The window in which a page is printed, or saved as a PDF. */
export interface PrintWindow {
  /** To be called while a press is being handled: Safari allows no window afterwards. What it shows may come later. */
  open(): void;
  close(): void;
  /** Somebody has closed it before there was anything to see. */
  isClosed(): boolean;
  /** False when the browser allows no window: then the page is there as a file. */
  print(html: string, title: string): boolean;
}

export function printWindow(): PrintWindow {
  let page: Window | null = null;
  return {
    open() {
      if (nativeHost()?.printHtml) return;
      page = window.open("", "_blank");
      page?.document.body.append(inLanguage("Připravuji dokument…"));
    },
    close: () => page?.close(),
    isClosed: () => page?.closed ?? false,
    print(html, title) {
      const host = nativeHost();
      if (host?.printHtml) {
        host.printHtml(html, title);
        return true;
      }
      if (page) {
        const address = URL.createObjectURL(new Blob([html], { type: TYPE }));
        page.location.replace(address);
        whenShown(page, address, startPrinting);
        setTimeout(() => URL.revokeObjectURL(address), RELEASE_MS);
      } else {
        download(html, `${filename(title)}.html`, TYPE);
        toast("Prohlížeč nedovolil nové okno: dokument je stažený jako soubor, vytiskni ho odtud.");
      }
      return page !== null;
    },
  };
}

/** Prints a page that is finished when the press comes. */
export function printQuotePdf(html: string, title: string): boolean {
  const printing = printWindow();
  printing.open();
  return printing.print(html, title);
}

/** Not every browser tells of the loading whoever has listened to the empty window before. */
function whenShown(page: Window, address: string, act: (page: Window) => void): void {
  const looking = setInterval(() => {
    const isShown = !page.closed && page.location.href === address && page.document.readyState === "complete";
    if (isShown || page.closed) clearInterval(looking);
    if (isShown) act(page);
  }, LOOK_MS);
}

/** The window obeys this app's policy, which stops the page's own script: its button is wired from here. */
function startPrinting(page: Window) {
  const button = page.document.querySelector<HTMLElement>(".print-bar button");
  if (button) button.onclick = () => page.print();
  page.print();
}
