import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { prepareZXingModule, readBarcodes } from "zxing-wasm/reader";

const library = createRequire(import.meta.url).resolve("zxing-wasm/reader/zxing_reader.wasm");

/** What a phone's camera reads in a picture: pixels, or the content of a PNG file. */
export async function readQr(picture: ImageData | Uint8Array): Promise<string | undefined> {
  await prepareZXingModule({ overrides: { wasmBinary: await readFile(library) }, fireImmediately: true });
  const [code] = await readBarcodes(picture, { formats: ["QRCode"] });
  return code?.text;
}
