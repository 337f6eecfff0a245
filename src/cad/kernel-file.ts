/** The file of the exact kernel. It comes once for all who need it, and tells them how far it is. */
import kernelFile from "replicad-opencascadejs/wasm?url";
import { loadedOnce } from "../core/platform/loaded-once.ts";

const NOT_DOWNLOADED = "Přesné CAD jádro se nepodařilo stáhnout. Zkontroluj připojení a zkus to znovu.";
export const LOADING_LIMIT = 120_000;
/** A slow line takes minutes for the file; it may take them as long as something comes. */
const LONGEST = 3_600_000;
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
  async () => {
    const url = new URL(kernelFile, import.meta.url);
    const silence = new AbortController();
    let wait: ReturnType<typeof setTimeout> | undefined;
    const goOn = () => {
      clearTimeout(wait);
      wait = setTimeout(() => silence.abort(), LOADING_LIMIT);
    };
    goOn();
    try {
      const answer = await fetch(url, { signal: silence.signal });
      // Browsers keep what they have compiled only of an answer that is handed to them as it came.
      if (answer.ok) void reportProgress(answer.clone(), goOn);
      return await WebAssembly.compileStreaming(answer);
    } finally {
      clearTimeout(wait);
    }
  },
  { failure: NOT_DOWNLOADED, limit: LONGEST },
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
