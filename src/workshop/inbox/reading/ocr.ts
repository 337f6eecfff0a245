/** Recognises Czech and English text in pictures. The engine is large: it is loaded for the first picture and then kept. */
import type { Line, Worker } from "tesseract.js";
import { loadedOnce } from "../../../core/platform/loaded-once.ts";
import type { OnProgress } from "./document-text.ts";
import { enhanceForOcr, greyLevels, ocrSize, type Part, textPart } from "./ocr-picture.ts";
import { tiltOf } from "./page-tilt.ts";
import { groupPdfTextItemsIntoLines, type PdfTextItem } from "./pdf-lines.ts";
import { wipeRuledLines } from "./ruled-lines.ts";
import { unreadable } from "./unreadable.ts";

type OnPercent = (percent: number) => void;
type Picture = ImageBitmap | HTMLCanvasElement;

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

/** A white sheet: what is transparent in a picture becomes paper. */
export function clearCanvas(width: number, height: number): HTMLCanvasElement {
  const canvas = document.createElement("canvas");
  canvas.width = Math.max(1, Math.round(width));
  canvas.height = Math.max(1, Math.round(height));
  const context = drawing(canvas);
  context.fillStyle = "white";
  context.fillRect(0, 0, canvas.width, canvas.height);
  return canvas;
}

function drawing(canvas: HTMLCanvasElement): CanvasRenderingContext2D {
  const context = canvas.getContext("2d", { willReadFrequently: true });
  if (!context) throw unreadable();
  return context;
}

/** The page as it lies before somebody who reads it: upright, and no larger than its text. */
function readablePage(picture: Picture): HTMLCanvasElement {
  const [width] = ocrSize(picture.width, picture.height);
  const scale = width / picture.width;
  const small = drawn(picture, scale / 2);
  const angle = -tiltOf({ width: small.width, height: small.height, levels: greyLevels(pixelsOf(small).data) });
  const whole = cleaned(drawn(picture, scale, angle));
  const part = textPart(pixelsOf(whole));
  return part.zoom > 1 ? cleaned(drawn(picture, scale, angle, part)) : whole;
}

/** `angle`: degrees by which the picture is turned about its middle. */
function drawn(picture: Picture, scale: number, angle = 0, part?: Part): HTMLCanvasElement {
  const width = picture.width * scale;
  const height = picture.height * scale;
  const { left, top, zoom, ...size } = part ?? { left: 0, top: 0, width, height, zoom: 1 };
  const canvas = clearCanvas(size.width * zoom, size.height * zoom);
  const context = drawing(canvas);
  context.imageSmoothingQuality = "high";
  context.scale(zoom, zoom);
  context.translate(width / 2 - left, height / 2 - top);
  context.rotate((angle * Math.PI) / 180);
  context.drawImage(picture, -width / 2, -height / 2, width, height);
  return canvas;
}

const pixelsOf = (canvas: HTMLCanvasElement): ImageData =>
  drawing(canvas).getImageData(0, 0, canvas.width, canvas.height);

function cleaned(canvas: HTMLCanvasElement): HTMLCanvasElement {
  const pixels = pixelsOf(canvas);
  enhanceForOcr(pixels.data);
  wipeRuledLines(pixels);
  drawing(canvas).putImageData(pixels, 0, 0);
  return canvas;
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
    const { data } = await worker.recognize(page, {}, { text: false, blocks: true });
    const lines = (data.blocks ?? []).flatMap(({ paragraphs }) => paragraphs.flatMap(({ lines }) => lines));
    return groupPdfTextItemsIntoLines(itemsOf(lines));
  } finally {
    report = undefined;
  }
}
/** Letters of the usual height are as high as on the page of a PDF. */
const USUAL_HEIGHT = 10;

function itemsOf(lines: readonly Line[]): PdfTextItem[] {
  const heights = lines.map(({ bbox }) => bbox.y1 - bbox.y0).sort((a, b) => a - b);
  const scale = USUAL_HEIGHT / (heights[heights.length >> 1] ?? USUAL_HEIGHT);
  return lines.map(({ text, bbox, baseline }) => ({
    str: text.trim(),
    transform: [1, 0, 0, USUAL_HEIGHT, bbox.x0 * scale, (-(baseline.y0 + baseline.y1) / 2) * scale],
    width: (bbox.x1 - bbox.x0) * scale,
  }));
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
