import { mkdir, rename, rm, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import type { Readable } from "node:stream";

/** Writes what is sent into a file, which gets its name only when it is whole; false when `isWhole` says that it isn't. */
export async function receiveFile(
  body: Readable,
  path: string,
  isWhole: (path: string) => Promise<boolean> = async () => true,
): Promise<boolean> {
  const unfinished = `${path}.part`;
  try {
    await mkdir(dirname(path), { recursive: true });
    await writeFile(unfinished, body.iterator({ destroyOnReturn: false }), { flush: true });
    if (!(await isWhole(unfinished))) return false;
    await rename(unfinished, path);
    return true;
  } finally {
    // Browsers read no answer before all is sent.
    body.resume();
    await rm(unfinished, { force: true });
  }
}
