/** Reads QR codes from pictures and from the camera. */
import wasmUrl from "zxing-wasm/reader/zxing_reader.wasm?url";
import { Refusal } from "../../core/model/refusal.ts";
import { type Arrival, fetchAhead, loadedOnce } from "../../core/platform/loaded-once.ts";
import { needTruePixels } from "../../core/platform/true-pixels.ts";

type Read = (pixels: ImageData) => Promise<string>;

/** Longer sides at which a picture is tried: small codes need the large ones, blurred codes the small ones. */
const PICTURE_SIZES = [1000, 1600, 700, 2400];
const FRAME_SIZE = 720;
const NEXT_FRAME_MS = 180;

const loadReader = loadedOnce(load, { failure: "Čtečka QR se nenačetla." });

async function load(arrival: Arrival): Promise<Read> {
  const { prepareZXingModule, readBarcodes } = await import("zxing-wasm/reader");
  await fetchAhead([wasmUrl], arrival);
  await prepareZXingModule({ overrides: { locateFile: () => wasmUrl }, fireImmediately: true });
  return async (pixels) => {
    const [found] = await readBarcodes(pixels, { formats: ["QRCode"], maxNumberOfSymbols: 1, tryInvert: true });
    return found?.text ?? "";
  };
}

/** The text of the first code in the picture, or an empty text. */
export async function decodeQrFile(file: Blob): Promise<string> {
  needTruePixels();
  const read = await loadReader();
  const picture = await createImageBitmap(file);
  try {
    for (const size of PICTURE_SIZES) {
      const text = await read(pixelsOf(picture, picture.width, picture.height, size));
      if (text) return text;
    }
    return "";
  } finally {
    picture.close();
  }
}

/**
 * Shows the camera in `preview` and looks for a code that `accepts` takes; that ends the scan. Aborting `signal` ends it
 * too, at any moment of its start.
 */
export async function scanLive(
  preview: HTMLVideoElement,
  accepts: (text: string) => boolean,
  signal: AbortSignal,
): Promise<void> {
  const read = await loadReader();
  signal.throwIfAborted();
  const camera = await navigator.mediaDevices.getUserMedia({ video: { facingMode: { ideal: "environment" } } });
  const stop = () => {
    for (const track of camera.getTracks()) track.stop();
    preview.srcObject = null;
  };
  if (signal.aborted) return stop();
  signal.addEventListener("abort", stop, { once: true });

  const lookIn = (delay: number) => setTimeout(() => void look(), delay);
  async function look(): Promise<void> {
    if (signal.aborted) return;
    const { videoWidth: width, videoHeight: height } = preview;
    const text = width && height ? await read(pixelsOf(preview, width, height, FRAME_SIZE)).catch(() => "") : "";
    if (signal.aborted) return;
    if (text && accepts(text)) stop();
    else lookIn(NEXT_FRAME_MS);
  }

  preview.srcObject = camera;
  try {
    await preview.play();
  } catch (error) {
    stop();
    throw error;
  }
  lookIn(0);
}

/** The picture's pixels, made smaller until its longer side fits. */
function pixelsOf(picture: CanvasImageSource, width: number, height: number, longest: number): ImageData {
  const scale = Math.min(1, longest / Math.max(width, height));
  const w = Math.max(1, Math.round(width * scale));
  const h = Math.max(1, Math.round(height * scale));
  const context = new OffscreenCanvas(w, h).getContext("2d", { willReadFrequently: true });
  if (!context) throw new Refusal("Obrázek se nepodařilo přečíst.");
  context.drawImage(picture, 0, 0, w, h);
  return context.getImageData(0, 0, w, h);
}
