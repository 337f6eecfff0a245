import { createWriteStream } from "node:fs";
import { mkdir, rename, rm } from "node:fs/promises";
import { dirname } from "node:path";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";

/** Writes what is sent into a file, which gets its name only when it is whole; false when `isWhole` says that it isn't. */
export async function receiveFile(
  body: Readable,
  path: string,
  isWhole: (path: string) => Promise<boolean> = async () => true,
): Promise<boolean> {
  await mkdir(dirname(path), { recursive: true });
  const unfinished = `${path}.part`;
  try {
    await pipeline(body, createWriteStream(unfinished, { flush: true }));
    if (!(await isWhole(unfinished))) return false;
    await rename(unfinished, path);
    return true;
  } finally {
    await rm(unfinished, { force: true });
  }
}
