/** The file of the exact kernel. It comes once for all who need it, and tells them how far it is. */
import kernelFile from "replicad-opencascadejs/wasm?url";
import { loadedOnce } from "../core/platform/loaded-once.ts";

const NOT_DOWNLOADED = "Přesné CAD jádro se nepodařilo stáhnout. Zkontroluj připojení a zkus to znovu.";
export const LOADING_LIMIT = 120_000;
/** Known to the build: the answer of the server is compressed, and names another length or none. */
const KERNEL_BYTES: number = import.meta.env.KERNEL_BYTES;

/** Called with the whole per cent that have come, and without a number when nothing more is to come. */
type Progress = (percent?: number) => void;
const waiting = new Set<Progress>();

/** The returned function ends the reports. */
export function followKernelFile(progress: Progress): () => void {
  waiting.add(progress);
  return () => waiting.delete(progress);
}

/**
 * Compiled once for all workers that follow one another. The kernel stays a file of its own, which its licence lets
 * everybody exchange.
 */
export const compiledKernel = loadedOnce(
  async ({ goOn, signal }) => {
    const url = new URL(kernelFile, import.meta.url);
    const answer = await fetch(url, { signal });
    // Browsers keep what they have compiled only of an answer that is handed to them as it came.
    if (answer.ok) void reportProgress(answer.clone(), goOn);
    return WebAssembly.compileStreaming(answer);
  },
  { failure: NOT_DOWNLOADED, limit: LOADING_LIMIT },
);

async function reportProgress({ body }: Response, onPart: () => void): Promise<void> {
  let bytes = 0;
  let told = 0;
  const tell = (percent?: number) => {
    for (const progress of waiting) progress(percent);
  };
  const counter = new WritableStream<Uint8Array>({
    write(chunk) {
      onPart();
      bytes += chunk.length;
      const percent = Math.floor((bytes / KERNEL_BYTES) * 100);
      if (percent <= told || percent >= 100) return;
      told = percent;
      tell(percent);
    },
  });
  // Whoever compiles the file reports its failure.
  await body?.pipeTo(counter).catch(() => undefined);
  if (told) tell();
}
