/**
 * What is on its way over a line lies in a file, so that a slow line costs nothing but a little disk: the memory is for what
 * the server works on.
 */
import { randomUUID } from "node:crypto";
import type { ReadStream } from "node:fs";
import { type FileHandle, open, statfs, unlink } from "node:fs/promises";
import { join } from "node:path";
import { diskFull } from "./calls.ts";

/** Takes no more memory than its connection does, and needs no file. */
export const SMALL = 64_000;

/** Where files may lie for a moment, and how much of that disk is not for them. */
export interface Disk {
  readonly folder: string;
  readonly reserve: number;
}

/** What newcomers and strangers send and fetch leaves some for those who have been here for a while. */
export async function hasRoom({ folder, reserve }: Disk, isSettled = false): Promise<boolean> {
  return reserve === 0 || (await freeBytes(folder)) >= (isSettled ? reserve : 1.5 * reserve);
}

export async function freeBytes(folder: string): Promise<number> {
  const { bavail, bsize } = await statfs(folder);
  return bavail * bsize;
}

/** A file without a name: it is gone once it is closed, also when the server is killed. */
export async function openScratch({ folder }: Disk): Promise<FileHandle> {
  const path = join(folder, `on-its-way-${randomUUID()}`);
  const file = await open(path, "wx+", 0o600);
  await unlink(path);
  return file;
}

/** What newcomers may have in memory while the disk is full, all together: the largest record, and some more. */
const IN_MEMORY = 100_000_000;
let inMemory = 0;

function* fromMemory(bytes: Buffer): Generator<Buffer, void> {
  inMemory += bytes.length;
  try {
    yield bytes;
  } finally {
    inMemory -= bytes.length;
  }
}

/** Something that was made at once, to be taken at the speed of a line. */
export async function putAside(bytes: Buffer, disk: Disk, isSettled?: boolean): Promise<Iterable<Buffer> | ReadStream> {
  // Escapes may double what was small.
  if (bytes.length <= 2 * SMALL) return [bytes];
  if (!(await hasRoom(disk, isSettled))) {
    // What somebody has stored here can be fetched also when the disk is full.
    if (isSettled) return [bytes];
    if (inMemory + bytes.length < IN_MEMORY) return fromMemory(bytes);
    throw diskFull();
  }
  const file = await openScratch(disk);
  try {
    await file.writeFile(bytes);
  } catch (error) {
    await file.close();
    throw error;
  }
  return file.createReadStream({ start: 0 });
}
