/** The way back, one stroke at a time. */
export interface StrokeUndo<Shape> {
  canUndo(): boolean;
  canRedo(): boolean;
  /** Whether the surface differs from the one that was opened. */
  hasEdits(): boolean;
  /** A stroke has ended; `before` is how it found the surface. */
  add(before: Shape): void;
  /** Takes the present shape and returns the one to show, if there is any. */
  undo(present: Shape): Shape | undefined;
  redo(present: Shape): Shape | undefined;
  /** There is no way back behind what was done now. */
  restart(): void;
}

const MAX_STROKES = 16;

export function createStrokeUndo<Shape>(): StrokeUndo<Shape> {
  const past: Shape[] = [];
  const future: Shape[] = [];
  let hasOlderEdits = false;

  function step(from: Shape[], to: Shape[], present: Shape) {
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
