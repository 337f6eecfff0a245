/** Recognises Czech and English text in pictures. The engine is large: it is loaded for the first picture and then kept. */
import type { Worker } from "tesseract.js";
import { type Arrival, fetchAhead, loadedOnce } from "../../../core/platform/loaded-once.ts";
import type { OnProgress } from "./document-text.ts";
import { letterHeight, type Piece, textOfPieces } from "./page-pieces.ts";
import { clearCanvas, drawing, type Picture, pixelsOf, readablePage } from "./readable-page.ts";
import { unreadParts } from "./unread-parts.ts";
import { unreadable } from "./unreadable.ts";

type OnPercent = (percent: number) => void;

export async function extractTextFromImage(file: Blob, onProgress: OnProgress): Promise<string> {
  onProgress("Připravuji fotku pro offline čtení…");
  const image = await createImageBitmap(file).catch((error) => {
    throw unreadable(error);
  });
  try {
    return await textOfPicture(image, (percent) =>
      onProgress(
        percent === undefined
          ? "Načítám offline OCR (čeština + angličtina)…"
          : `Rozpoznávám text z fotky… ${percent} %`,
      ),
    );
  } finally {
    image.close();
  }
}

/** Hears of the recognition that is running. */
let report: OnPercent | undefined;

/** `onPercent` hears nothing but that the engine is loaded, and then how far it is. */
export async function textOfPicture(picture: Picture, onPercent: (percent?: number) => void): Promise<string> {
  const page = readablePage(picture);
  onPercent();
  const worker = await getOcrWorker();
  report = onPercent;
  try {
    const pieces = await piecesOn(page, worker);
    return textOfPieces([...pieces, ...(await loneNumbers(page, worker, pieces))]);
  } finally {
    report = undefined;
  }
}

async function piecesOn(page: HTMLCanvasElement, worker: Worker): Promise<Piece[]> {
  const { data } = await worker.recognize(page, {}, { text: false, blocks: true });
  const lines = (data.blocks ?? []).flatMap(({ paragraphs }) => paragraphs.flatMap((paragraph) => paragraph.lines));
  return lines.map(({ text, bbox, baseline }) => ({
    text: text.trim(),
    box: bbox,
    base: (baseline.y0 + baseline.y1) / 2,
  }));
}

/** Digits that stand alone in their column are passed over. Side by side in a picture of their own they are seen. */
async function loneNumbers(page: HTMLCanvasElement, worker: Worker, read: readonly Piece[]): Promise<Piece[]> {
  const height = letterHeight(read);
  const boxes = read.map(({ box }) => box);
  const parts = unreadParts(pixelsOf(page), boxes, height);
  if (!parts.length) return [];
  const gap = Math.round(height);
  const places: number[] = [];
  let width = gap;
  for (const { x0, x1 } of parts) {
    places.push(width);
    width += x1 - x0 + gap;
  }
  const strip = clearCanvas(width, height * 3);
  for (const [i, { x0, y0, x1, y1 }] of parts.entries()) {
    const [wide, high] = [x1 - x0, y1 - y0];
    drawing(strip).drawImage(page, x0, y0, wide, high, places[i] ?? 0, height * 2 - high, wide, high);
  }
  const signs = await signsInLine(strip, worker);
  return parts.flatMap((box, i) => {
    const start = (places[i] ?? 0) - gap / 2;
    const end = start + box.x1 - box.x0 + gap;
    const own = signs.filter(({ bbox }) => bbox.x0 + bbox.x1 > 2 * start && bbox.x0 + bbox.x1 <= 2 * end);
    const text = own.map((sign) => sign.text).join("");
    return /^\d+$/.test(text) ? [{ text, box, base: box.y1 }] : [];
  });
}

async function signsInLine(strip: HTMLCanvasElement, worker: Worker) {
  const { PSM } = await import("tesseract.js");
  await worker.setParameters({ tessedit_pageseg_mode: PSM.SINGLE_LINE });
  try {
    const { data } = await worker.recognize(strip, {}, { text: false, blocks: true });
    const lines = (data.blocks ?? []).flatMap(({ paragraphs }) => paragraphs.flatMap((paragraph) => paragraph.lines));
    return lines.flatMap(({ words }) => words.flatMap(({ symbols }) => symbols));
  } finally {
    await worker.setParameters({ tessedit_pageseg_mode: PSM.SPARSE_TEXT });
  }
}

/** With the data of two languages. */
const LOADING_MS = 120_000;

const getOcrWorker = loadedOnce(startOcr, { limit: LOADING_MS });

async function startOcr(arrival: Arrival): Promise<Worker> {
  const [{ createWorker, OEM, PSM }, { default: workerPath }, { default: corePath }] = await Promise.all([
    import("tesseract.js"),
    import("tesseract.js/dist/worker.min.js?url"),
    import("tesseract.js-core/tesseract-core-simd-lstm.wasm.js?url"),
  ]);
  const langPath = absolute("./reading/languages");
  const languages = ["ces", "eng"];
  await fetchAhead([corePath, ...languages.map((name) => `${langPath}/${name}.traineddata.gz`)], arrival);
  // Missing language data are reported to the error handler only.
  const worker = await new Promise<Worker>((resolve, reject) => {
    const options = {
      workerPath: absolute(workerPath),
      corePath: absolute(corePath),
      langPath,
      workerBlobURL: false,
      cacheMethod: "none",
      errorHandler: reject,
      logger({ status, progress }: { status: string; progress: number }) {
        if (status === "recognizing text") report?.(Math.round(progress * 100));
      },
    };
    createWorker(languages, OEM.LSTM_ONLY, options).then(resolve, reject);
  });
  // Cells of a table are found one by one: read as lines, a name that takes two of them would mix with what stands beside it.
  await worker.setParameters({ preserve_interword_spaces: "1", tessedit_pageseg_mode: PSM.SPARSE_TEXT });
  return worker;
}

/** The engine's worker would look for its files beside itself. */
const absolute = (path: string): string => new URL(path, document.baseURI).href;
