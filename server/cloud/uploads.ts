/** Bounds what uploads take in memory while they arrive and are worked on. Whoever has to wait is not read yet. */
import type { IncomingMessage } from "node:http";

/** As much as the largest upload, so that somebody who sends slowly holds up only the own network. */
const EACH = 64_000_000;
const ALL = 4 * EACH;
/** Takes no more than its connection does, and never waits: logins, and whoever only reads. */
const SMALL = 64_000;

interface Upload {
  readonly caller: string;
  readonly bytes: number;
}

export interface Uploads {
  /** Waits until there is room; what it returns has to be called when the upload is done with. */
  enter(upload: Upload): Promise<() => void>;
}

export function uploadRoom(all = ALL, each = EACH): Uploads {
  const inside = new Set<Upload>();
  const waiting = new Set<{ upload: Upload; enter(): void }>();
  const bytesOf = (uploads: Iterable<Upload>) => Array.from(uploads, ({ bytes }) => bytes).reduce((a, b) => a + b, 0);

  function admit() {
    for (const next of waiting) {
      const { caller, bytes } = next.upload;
      const own = [...inside].filter((other) => other.caller === caller);
      if (bytesOf(own) + bytes > each) continue;
      // Nobody goes past the first one for whom there is no room at all, or a large upload would wait for ever.
      if (bytesOf(inside) + bytes > all) return;
      waiting.delete(next);
      inside.add(next.upload);
      next.enter();
    }
  }

  return {
    async enter(upload) {
      if (upload.bytes <= SMALL) return () => {};
      await new Promise<void>((enter) => {
        waiting.add({ upload, enter });
        admit();
      });
      return () => {
        inside.delete(upload);
        admit();
      };
    },
  };
}

/** What is held of a request at most: of a longer one the rest is dropped, and one without a length may be of any. */
export function uploadBytes({ headers }: IncomingMessage): number {
  const length = headers["transfer-encoding"] ? EACH : Number(headers["content-length"] ?? 0);
  return Math.min(length, EACH);
}
