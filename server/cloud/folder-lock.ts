import { once } from "node:events";
import { rm } from "node:fs/promises";
import { connect, createServer } from "node:net";
import { join, relative } from "node:path";

/**
 * Keeps a second server out of a data folder, which two databases at once would destroy.
 * The lock is a socket that somebody listens on: unlike a file with a process number it cannot outlive its owner.
 */
export async function lockFolder(folder: string): Promise<() => Promise<void>> {
  const path = socketPath(folder);
  if (await isAnswered(path)) throw new Error(`Another server already uses the data folder ${folder}.`);
  if (process.platform !== "win32") await rm(path, { force: true });
  const lock = createServer((visitor) => visitor.destroy());
  lock.listen(path);
  await once(lock, "listening").catch(({ message }: Error) => {
    throw new Error(`The data folder ${folder} cannot be written: ${message}`);
  });
  lock.unref();
  return () => new Promise((done) => lock.close(() => done()));
}

/** A socket's address may have some hundred characters only, so the shorter way of writing it is taken. */
function socketPath(folder: string): string {
  if (process.platform === "win32") return `\\\\.\\pipe\\${folder.replaceAll(/[\\/:]/g, "-")}`;
  const path = join(folder, "in-use");
  const shorter = relative(process.cwd(), path);
  return shorter.length < path.length ? shorter : path;
}

function isAnswered(path: string): Promise<boolean> {
  return new Promise((answer) => {
    const visitor = connect(path);
    visitor.on("connect", () => {
      visitor.destroy();
      answer(true);
    });
    visitor.on("error", () => answer(false));
  });
}
