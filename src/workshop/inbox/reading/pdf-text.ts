/** Reads the text of a PDF, and of a scanned one by its pictures. */
import type { PDFDocumentLoadingTask, PDFDocumentProxy, PDFPageProxy } from "pdfjs-dist";
import type { TextContent } from "pdfjs-dist/types/src/display/api";
import { type Arrival, fetchAhead, loadedOnce } from "../../../core/platform/loaded-once.ts";
import type { OnProgress } from "./document-text.ts";
import { groupPdfTextItemsIntoLines, type PdfTextItem } from "./pdf-lines.ts";
import { unreadable } from "./unreadable.ts";

const MOST_PAGES = 6;
const MOST_SCANNED_PAGES = 2;
/** With fewer letters and digits than this a document is a scan. */
const FEWEST_CHARACTERS = 25;
const SCAN_SCALE = 2.2;
const LARGEST_SCAN = { width: 2400, height: 3400 };

/**
 * Tries the written text first, then recognition of the pages as pictures; the plain search for
 * strings steps in only when the library can't be loaded. A file that the library can't open is
 * refused as unreadable.
 */
export async function extractTextFromPdf(
  bytes: Uint8Array<ArrayBuffer>,
  onProgress: OnProgress,
  onLoss: OnProgress,
): Promise<string> {
  onProgress("Otevírám PDF fakturu…");
  // A failed start of the library or its worker ends here as undefined instead of an error, so the
  // document still gets the plain search.
  const open = await loadPdfReader().catch(() => undefined);
  if (!open) {
    const { extractPdfFallbackText } = await plainReader();
    return extractPdfFallbackText(bytes);
  }
  const task = open(bytes);
  try {
    const pdf = await task.promise.catch((error) => {
      throw unreadable(error);
    });
    const written = await textLayer(pdf, onProgress);
    // Blanks and signs don't count, and the sum is for the whole document: 24 letters and digits
    // make it a scan, 25 don't. What recognition finds then replaces the few written ones.
    const characters = written.join("").match(/[a-z0-9áčďéěíňóřšťúůýž]/gi)?.length ?? 0;
    const pages = characters < FEWEST_CHARACTERS ? await scannedText(pdf, onProgress) : written;
    // Counts the pages that gave text. Without any there is no message, just an empty result.
    if (pages.length && pages.length < pdf.numPages)
      onLoss(`Přečteno je jen ${pages.length} z ${pdf.numPages} stran PDF.`);
    return pages.join("\n").trim();
  } finally {
    // Awaited on success and failure alike. An error from here would replace the result or the
    // first error, so it is swallowed.
    await task.destroy().catch(() => {});
  }
}

const pictureReader = loadedOnce(() => import("./ocr.ts"));
const plainReader = loadedOnce(() => import("./pdf-strings.ts"));

type OpenPdf = (bytes: Uint8Array<ArrayBuffer>) => PDFDocumentLoadingTask;

/** One reader with one worker serves all documents. */
const loadPdfReader = loadedOnce(startPdfReader);

async function startPdfReader(arrival: Arrival): Promise<OpenPdf> {
  const [{ getDocument, GlobalWorkerOptions, PDFWorker }, { default: workerUrl }] = await Promise.all([
    import("pdfjs-dist/legacy/build/pdf.mjs"),
    import("pdfjs-dist/legacy/build/pdf.worker.min.mjs?url"),
  ]);
  arrival.goOn();
  await fetchAhead([workerUrl], arrival);
  // Has to be set before the worker is made, which takes its script from here.
  GlobalWorkerOptions.workerSrc = workerUrl;
  const worker = new PDFWorker();
  // A worker that can't start fails here, while the caller can still turn to the plain search.
  await worker.promise;
  const folder = (name: string) => new URL(`./reading/pdf/${name}/`, document.baseURI).href;
  return (bytes) =>
    getDocument({
      // The reader takes the buffer away.
      data: bytes.slice(),
      worker,
      useSystemFonts: true,
      disableFontFace: true,
      isEvalSupported: false,
      cMapUrl: folder("cmaps"),
      standardFontDataUrl: folder("standard_fonts"),
      wasmUrl: folder("wasm"),
      iccUrl: folder("iccs"),
    });
}

/** Of each page that has one. */
async function textLayer(pdf: PDFDocumentProxy, onProgress: OnProgress): Promise<string[]> {
  const pages: string[] = [];
  const count = Math.min(pdf.numPages, MOST_PAGES);
  for (let number = 1; number <= count; number++) {
    onProgress(`Čtu text z PDF (strana ${number}/${count})…`);
    pages.push(groupPdfTextItemsIntoLines(await textItems(await pdf.getPage(number))));
  }
  // Empty pages drop out, so a place in the list is not a page number.
  return pages.filter(Boolean);
}

/** The library's own way loops over the stream, which not every browser can. */
async function textItems(page: PDFPageProxy): Promise<PdfTextItem[]> {
  const reader = (page.streamTextContent() as ReadableStream<TextContent>).getReader();
  const items: PdfTextItem[] = [];
  for (let part = await reader.read(); !part.done; part = await reader.read()) {
    // The stream also carries marks of structure, which have no text.
    for (const item of part.value.items) if ("str" in item) items.push(item);
  }
  return items;
}

async function scannedText(pdf: PDFDocumentProxy, onProgress: OnProgress): Promise<string[]> {
  const [{ textOfPicture }, { clearCanvas }] = await Promise.all([pictureReader(), import("./readable-page.ts")]);
  const pages: string[] = [];
  const count = Math.min(pdf.numPages, MOST_SCANNED_PAGES);
  for (let number = 1; number <= count; number++) {
    onProgress(`PDF je sken – převádím stranu ${number}/${count} pro OCR…`);
    const page = await pdf.getPage(number);
    const { width, height } = page.getViewport({ scale: SCAN_SCALE });
    // A page of 2000 by 1000 units would be 4400 pixels wide at 2.2; the factor 2400 / 4400 brings
    // the scale to 1.2 and the picture to 2400 by 1200. Smaller pages keep 2.2.
    const scale = SCAN_SCALE * Math.min(1, LARGEST_SCAN.width / width, LARGEST_SCAN.height / height);
    const viewport = page.getViewport({ scale });
    const canvas = clearCanvas(viewport.width, viewport.height);
    // Recognition reads the pixels of the canvas, so the drawing has to be finished first.
    await page.render({ canvas, viewport }).promise;
    // One page after another, as the recognition module keeps a single listener for progress. Its
    // first call brings no number and shows as 0 %.
    pages.push(
      await textOfPicture(canvas, (percent = 0) =>
        onProgress(`Čtu naskenované PDF (${number}/${count})… ${percent} %`),
      ),
    );
  }
  return pages.filter(Boolean);
}
