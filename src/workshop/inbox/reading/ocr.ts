/** Recognises Czech and English text in pictures. The engine is large: it is loaded for the first picture and then kept. */
import type { Worker } from "tesseract.js";
import { loadedOnce } from "../../../core/platform/loaded-once.ts";
import type { OnProgress } from "./document-text.ts";
import { enhanceForOcr, ocrSize } from "./ocr-picture.ts";
import { unreadable } from "./unreadable.ts";

type OnPercent = (percent: number) => void;

export async function extractTextFromImage(file: Blob, onProgress: OnProgress): Promise<string> {
  onProgress("Připravuji fotku pro offline čtení…");
  const canvas = await fileToOcrCanvas(file);
  onProgress("Načítám offline OCR (čeština + angličtina)…");
  return runOcrOnCanvas(canvas, (percent) => onProgress(`Rozpoznávám text z fotky… ${percent} %`));
}

async function fileToOcrCanvas(file: Blob): Promise<HTMLCanvasElement> {
  const image = await createImageBitmap(file).catch((error) => {
    throw unreadable(error);
  });
  const [width, height] = ocrSize(image.width, image.height);
  const canvas = clearCanvas(width, height);
  const context = drawing(canvas);
  context.imageSmoothingQuality = "high";
  context.drawImage(image, 0, 0, width, height);
  image.close();
  return canvas;
}

/** A white sheet: what is transparent in a picture becomes paper. */
export function clearCanvas(width: number, height: number): HTMLCanvasElement {
  const canvas = document.createElement("canvas");
  canvas.width = Math.round(width);
  canvas.height = Math.round(height);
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

/** Hears of the recognition that is running. */
let report: OnPercent | undefined;

export async function runOcrOnCanvas(canvas: HTMLCanvasElement, onPercent: OnPercent): Promise<string> {
  const context = drawing(canvas);
  const picture = context.getImageData(0, 0, canvas.width, canvas.height);
  enhanceForOcr(picture.data);
  context.putImageData(picture, 0, 0);
  const worker = await getOcrWorker();
  report = onPercent;
  try {
    const { data } = await worker.recognize(canvas);
    return (data.text ?? "").trim();
  } finally {
    report = undefined;
  }
}

/** With the data of two languages. */
const LOADING_MS = 120_000;

const getOcrWorker = loadedOnce(startOcr, { limit: LOADING_MS });

async function startOcr(): Promise<Worker> {
  const [{ createWorker, OEM }, { default: workerPath }, { default: corePath }] = await Promise.all([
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
  await worker.setParameters({ preserve_interword_spaces: "1" });
  return worker;
}

/** The engine's worker would look for its files beside itself. */
const absolute = (path: string): string => new URL(path, document.baseURI).href;
