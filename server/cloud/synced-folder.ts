import { fsyncSync } from "node:fs";
import type { PGlite } from "@electric-sql/pglite";
import { NodeFS } from "@electric-sql/pglite/nodefs";

/**
 * A folder of the embedded engine that outlives a power failure. The engine's own kind leaves it to the system when
 * something reaches the disk, in any order: then a failure can take what was acknowledged, or the whole database.
 */
export class SyncedFolder extends NodeFS {
  override init(engine: PGlite, options: Options): ReturnType<NodeFS["init"]> {
    const preRun = [...(options.preRun ?? []), syncFiles];
    return super.init(engine, { ...options, preRun });
  }
}

/** Makes the engine ask for it, once at every commit. */
export const SYNC_PARAMETERS = ["-c", "fsync=on", "-c", "wal_sync_method=fsync"];

type Options = Parameters<NodeFS["init"]>[1];

interface Files {
  NODEFS: { stream_ops: { fsync?(file: { nfd?: number }): number } };
}

/** What a disk says that has lost a write. Some folders, such as shared ones, merely cannot wait for their disk. */
const LOST = ["EIO", "ENOSPC", "EDQUOT"];

function syncFiles(module: unknown): void {
  (module as Files).NODEFS.stream_ops.fsync = ({ nfd }) => {
    try {
      // Folders have no number.
      if (nfd !== undefined) fsyncSync(nfd);
    } catch (error) {
      const { code = "", message } = error as NodeJS.ErrnoException;
      if (LOST.includes(code)) {
        // The engine would take the write for done, and hang. What was acknowledged before is safe.
        console.error(`The disk does not keep what is written: ${message}`);
        process.exit(1);
      }
    }
    return 0;
  };
}
