/** Recognises Czech and English text in pictures. The engine is large: it is loaded for the first picture and then kept. */
import type { Worker } from "tesseract.js";
import { loadedOnce } from "../../../core/platform/loaded-once.ts";
import type { OnProgress } from "./document-text.ts";
import { groupPdfTextItemsIntoLines, type PdfTextItem } from "./pdf-lines.ts";
import { clearCanvas, drawing, type Picture, pixelsOf, readablePage } from "./readable-page.ts";
import { type Box, unreadParts } from "./unread-parts.ts";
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
    const lines = await piecesOn(page, worker);
    const height = middle(lines.map(({ box }) => box.y1 - box.y0)) ?? USUAL_HEIGHT;
    const numbers = await loneNumbers(page, worker, lines, height);
    const pieces = levelled([...lines, ...numbers], height);
    return groupPdfTextItemsIntoLines(pieces.map((piece) => itemOf(piece, USUAL_HEIGHT / height)));
  } finally {
    report = undefined;
  }
}

/** Letters of the usual height are as high as on the page of a PDF. */
const USUAL_HEIGHT = 10;

interface Piece {
  readonly text: string;
  readonly box: Box;
  /** Where its letters stand. */
  readonly base: number;
}

const middle = (values: readonly number[]): number | undefined => values.toSorted((a, b) => a - b)[values.length >> 1];

const itemOf = ({ text, box, base }: Piece, scale: number): PdfTextItem => ({
  str: text,
  transform: [1, 0, 0, USUAL_HEIGHT, box.x0 * scale, -base * scale],
  width: (box.x1 - box.x0) * scale,
});

/** Of the height of the text: from one piece to the next a line may rise or fall so much. */
const STEP = 0.4;

/** A page that the camera saw from the side has lines that don't run side by side. Each is followed from piece to piece. */
function levelled(pieces: readonly Piece[], height: number): Piece[] {
  const lines: { readonly base: number; last: number }[] = [];
  return pieces
    .toSorted((a, b) => a.box.x0 - b.box.x0)
    .map((piece) => {
      const distance = ({ last }: { last: number }) => Math.abs(last - piece.base);
      const [nearest] = lines.toSorted((a, b) => distance(a) - distance(b));
      const line = nearest && distance(nearest) <= STEP * height ? nearest : { base: piece.base, last: piece.base };
      if (line !== nearest) lines.push(line);
      line.last = piece.base;
      return { ...piece, base: line.base };
    });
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

/** Side by side in a picture of their own they are seen. */
async function loneNumbers(
  page: HTMLCanvasElement,
  worker: Worker,
  lines: readonly Piece[],
  height: number,
): Promise<Piece[]> {
  const parts = unreadParts(
    pixelsOf(page),
    lines.map(({ box }) => box),
    height,
  );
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
  const { PSM } = await import("tesseract.js");
  await worker.setParameters({ tessedit_pageseg_mode: PSM.SINGLE_LINE });
  const { data } = await worker.recognize(strip, {}, { text: false, blocks: true });
  await worker.setParameters({ tessedit_pageseg_mode: PSM.SPARSE_TEXT });
  const signs = (data.blocks ?? []).flatMap(({ paragraphs }) =>
    paragraphs.flatMap(({ lines }) => lines.flatMap(({ words }) => words.flatMap(({ symbols }) => symbols))),
  );
  return parts.flatMap((box, i) => {
    const start = (places[i] ?? 0) - gap / 2;
    const end = start + box.x1 - box.x0 + gap;
    const own = signs.filter(({ bbox }) => bbox.x0 + bbox.x1 > 2 * start && bbox.x0 + bbox.x1 <= 2 * end);
    const text = own.map((sign) => sign.text).join("");
    return /^\d+$/.test(text) ? [{ text, box, base: box.y1 }] : [];
  });
}

/** With the data of two languages. */
const LOADING_MS = 120_000;

const getOcrWorker = loadedOnce(startOcr, { limit: LOADING_MS });

async function startOcr(): Promise<Worker> {
  const [{ createWorker, OEM, PSM }, { default: workerPath }, { default: corePath }] = await Promise.all([
    import("tesseract.js"),
    import("tesseract.js/dist/worker.min.js?url"),
    import("tesseract.js-core/tesseract-core-simd-lstm.wasm.js?url"),
  ]);
  // Missing language data are reported to the error handler only.
  const worker = await new Promise<Worker>((resolve, reject) => {
    const options = {
      workerPath: absolute(workerPath),
      corePath: absolute(corePath),
      langPath: absolute("./reading/languages"),
      workerBlobURL: false,
      cacheMethod: "none",
      errorHandler: reject,
      logger({ status, progress }: { status: string; progress: number }) {
        if (status === "recognizing text") report?.(Math.round(progress * 100));
      },
    };
    createWorker(["ces", "eng"], OEM.LSTM_ONLY, options).then(resolve, reject);
  });
  // Cells of a table are found one by one: read as lines, a name that takes two of them would mix with what stands beside it.
  await worker.setParameters({ preserve_interword_spaces: "1", tessedit_pageseg_mode: PSM.SPARSE_TEXT });
  return worker;
}

/** The engine's worker would look for its files beside itself. */
const absolute = (path: string): string => new URL(path, document.baseURI).href;
