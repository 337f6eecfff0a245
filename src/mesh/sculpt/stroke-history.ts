/** All vertex positions of a surface. */
type Positions = Float32Array;

/** The way back, one stroke at a time. */
export interface StrokeHistory {
  canUndo(): boolean;
  canRedo(): boolean;
  /** Whether the surface differs from the one that was opened. */
  hasEdits(): boolean;
  /** A stroke has ended; `before` is how it found the surface. */
  add(before: Positions): void;
  /** Takes the present positions and answers those to show, if there are any. */
  undo(present: Positions): Positions | undefined;
  redo(present: Positions): Positions | undefined;
  /** The surface has got other vertices: there is no way back behind that. */
  restart(): void;
}

const MAX_STROKES = 16;

export function createStrokeHistory(): StrokeHistory {
  const past: Positions[] = [];
  const future: Positions[] = [];
  let hasOlderEdits = false;

  function step(from: Positions[], to: Positions[], present: Positions) {
    const next = from.pop();
    if (next) to.push(present);
    return next;
  }
  return {
    canUndo: () => past.length > 0,
    canRedo: () => future.length > 0,
    hasEdits: () => past.length > 0 || hasOlderEdits,
    add(before) {
      past.push(before);
      future.length = 0;
      if (past.length <= MAX_STROKES) return;
      past.shift();
      hasOlderEdits = true;
    },
    undo: (present) => step(past, future, present),
    redo: (present) => step(future, past, present),
    restart() {
      past.length = future.length = 0;
      hasOlderEdits = true;
    },
  };
}
