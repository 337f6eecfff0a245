/** A pointer reports more moves than there are frames; only the newest of each frame is worth an answer. */
export function oncePerFrame<Move>(act: (newest: Move) => void) {
  let newest: { move: Move } | undefined;
  let frame = 0;
  function drop() {
    cancelAnimationFrame(frame);
    newest = undefined;
  }
  function finish() {
    const waiting = newest;
    drop();
    if (waiting) act(waiting.move);
  }
  return {
    add(move: Move) {
      if (!newest) frame = requestAnimationFrame(finish);
      newest = { move };
    },
    /** Answers a waiting move at once: the pointer is about to be lifted. */
    finish,
    drop,
  };
}
