/** Every photo that a project keeps passes through here, and leaves as a JPEG that fits the document. */
import { Refusal } from "../../core/model/refusal.ts";
import { needTruePixels } from "../../core/platform/true-pixels.ts";

const TYPES = ["image/jpeg", "image/png", "image/webp", "image/heic", "image/heif"];
const MAX_BYTES = 20_000_000;
const LONGEST_SIDE = 1400;

const WANTED_LENGTH = 1_900_000;
const LONGEST = 2_000_000;

interface PhotoImage {
  /** A JPEG data URL. */
  readonly data: string;
  /** Height divided by width. */
  readonly ratio: number;
}

export async function readPhotoImage(file: File): Promise<PhotoImage> {
  if (!TYPES.includes(file.type)) throw new Refusal("Vyber JPG, PNG nebo WebP. HEIC závisí na podpoře telefonu.");
  if (file.size > MAX_BYTES) throw new Refusal("Fotografie může mít nejvýše 20 MB.");
  const image = await createImageBitmap(file).catch(() => {
    throw new Refusal("Snímek nelze otevřít. Zkus JPG nebo PNG.");
  });
  const scale = Math.min(1, LONGEST_SIDE / Math.max(image.width, image.height));
  const { surface, pen } = emptySurface(image.width * scale, image.height * scale);
  pen.fillStyle = "white";
  pen.fillRect(0, 0, surface.width, surface.height);
  pen.imageSmoothingQuality = "high";
  pen.drawImage(image, 0, 0, surface.width, surface.height);
  image.close();
  return { data: encodeJpeg(surface), ratio: surface.height / surface.width };
}

/** A surface of whole pixels to draw on. */
export function emptySurface(width: number, height: number) {
  needTruePixels();
  const surface = document.createElement("canvas");
  surface.width = Math.max(1, Math.round(width));
  surface.height = Math.max(1, Math.round(height));
  // Kept in the graphics card, a turned photo would be lost with it, and turned again it would be stored black.
  return { surface, pen: surface.getContext("2d", { willReadFrequently: true }) as CanvasRenderingContext2D };
}

/** The best quality that fits the document. */
export function encodeJpeg(surface: HTMLCanvasElement): string {
  let quality = 0.86;
  let data = surface.toDataURL("image/jpeg", quality);
  while (data.length > WANTED_LENGTH && quality > 0.35) {
    quality -= 0.12;
    data = surface.toDataURL("image/jpeg", quality);
  }
  if (data.length > LONGEST) throw new Refusal("Fotografie je příliš složitá. Zkus menší snímek.");
  return data;
}

/** Something with the photo's pixels that can be drawn. */
export type Photo = HTMLImageElement | HTMLCanvasElement;

/** A photo that a project has kept. */
export async function openPhoto(data: string): Promise<Photo> {
  const image = new Image();
  image.src = data;
  await image.decode().catch(() => {
    throw new Refusal("Fotografii se nepodařilo otevřít.");
  });
  return image;
}
