/** Full backups of the app's data as files on this computer. */
import { open, readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import type { Readable } from "node:stream";
import { receiveFile } from "./received-file.ts";

const NAME = /^zelvorn-[\d-]+T[\d-]+Z\.json$/;
/** How the app begins and ends every backup. */
const BEGINNING = '{"format":"trelmo-full-backup"';
const END = "}}";

/**
 * Keeps `body` as the newest backup. Only when it is there, an old one goes. The largest always stays: an app that lost its
 * data goes on making backups, of next to nothing.
 */
export async function keepBackup(body: Readable, folder: string, kept: number): Promise<boolean> {
  const name = `zelvorn-${new Date().toISOString().replaceAll(/[:.]/g, "-")}.json`;
  if (!(await receiveFile(body, join(folder, name), isWhole))) return false;
  const found = (await readdir(folder)).filter((file) => NAME.test(file)).sort();
  // What is dated later than the newest one was made while the clock was ahead.
  const names = [...found.filter((file) => file > name), ...found.filter((file) => file <= name)];
  const sizes = await Promise.all(names.map(async (file) => (await stat(join(folder, file))).size));
  const largest = names[sizes.lastIndexOf(Math.max(...sizes))];
  // One that another program has open in Windows goes next time.
  for (const old of names.slice(0, -kept)) if (old !== largest) await rm(join(folder, old)).catch(() => {});
  return true;
}

async function isWhole(path: string): Promise<boolean> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const read = async (length: number, position: number) =>
      (await file.read(Buffer.alloc(length), 0, length, Math.max(0, position))).buffer.toString();
    return (await read(BEGINNING.length, 0)) === BEGINNING && (await read(END.length, size - END.length)) === END;
  } finally {
    await file.close();
  }
}
