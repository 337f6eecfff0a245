/** Objects of a library that lives in a heap of its own: they are no garbage that is collected. */
interface Releasable {
  delete(): void;
}

/** Notes an object for release. */
export type Keep = <Kept extends Releasable>(made: Kept) => Kept;

/** Releases all that was kept, the newest first, also when the work fails. */
export function released<Answer>(act: (keep: Keep) => Answer): Answer {
  const kept: Releasable[] = [];
  try {
    return act((made) => {
      kept.push(made);
      return made;
    });
  } finally {
    for (const made of kept.reverse()) made.delete();
  }
}
