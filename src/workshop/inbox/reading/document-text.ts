/** Turns what suppliers and printers send into plain text: a PDF, a photo, a saved page or e-mail, or a text file. */
import { loadedOnce } from "../../../core/platform/loaded-once.ts";
import { decodedText } from "./decoded-text.ts";
import { type DocumentKind, detectMagicType, isReadable, textOfHtml, textOfTable } from "./document-kind.ts";
import { unreadable } from "./unreadable.ts";

/** Hears what is being done, in Czech. */
export type OnProgress = (status: string) => void;

/** A field for text takes no more of a long document. */
export const LONGEST_SHOWN_TEXT = 20_000;

const pdfReader = loadedOnce(() => import("./pdf-text.ts"));
const pictureReader = loadedOnce(() => import("./ocr.ts"));

type Reader = (file: File, onProgress: OnProgress, onLoss: OnProgress) => Promise<string>;

const READERS: Readonly<Record<DocumentKind, Reader>> = {
  async pdf(file, onProgress, onLoss) {
    const { extractTextFromPdf } = await pdfReader();
    return extractTextFromPdf(await bytesOf(file), onProgress, onLoss);
  },
  async image(file, onProgress) {
    const { extractTextFromImage } = await pictureReader();
    return extractTextFromImage(file, onProgress);
  },
  html: async (file) => textOfHtml(await readableText(file)),
  table: async (file) => textOfTable(await readableText(file)),
  text: readableText,
};

/** Everything happens on the device. `onLoss` hears what of the document is missing from the text. */
export async function extractInvoiceFileText(
  file: File,
  onProgress: OnProgress = () => {},
  onLoss: OnProgress = () => {},
): Promise<string> {
  const start = await bytesOf(file.slice(0, 12));
  return READERS[detectMagicType(start, file)](file, onProgress, onLoss);
}

const bytesOf = async (file: Blob) => new Uint8Array(await file.arrayBuffer());

async function readableText(file: File): Promise<string> {
  const text = decodedText(await bytesOf(file));
  if (!isReadable(text)) throw unreadable();
  return text;
}
