import { download, filename } from "../../core/platform/files.ts";
import { nativeHost } from "../../core/platform/native-host.ts";

const TYPE = "text/html;charset=utf-8";
const RELEASE_MS = 60_000;

/** Opens a finished page for printing, or for saving as a PDF. A browser that allows no window gets the page as a file. */
export function printQuotePdf(html: string, title: string): void {
  const host = nativeHost();
  if (host?.printHtml) {
    host.printHtml(html, title);
    return;
  }
  const address = URL.createObjectURL(new Blob([html], { type: TYPE }));
  const page = window.open(address, "_blank");
  if (page) page.addEventListener("load", () => startPrinting(page));
  else download(html, `${filename(title)}.html`, TYPE);
  setTimeout(() => URL.revokeObjectURL(address), RELEASE_MS);
}

/** The window obeys this app's policy, which stops the page's own script: its button is wired from here. */
function startPrinting(page: Window) {
  const button = page.document.querySelector<HTMLElement>(".print-bar button");
  if (button) button.onclick = () => page.print();
  page.print();
}
