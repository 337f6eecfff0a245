interface Reading {
  /** What the dialog shows while exact parts are on their way. */
  meanwhile(): void;
  read(signal: AbortSignal): void | Promise<void>;
}

/**
 * Lets a dialog read the model as soon as its exact parts are there. Only the latest request counts, and none after the
 * dialog was closed: `signal` is aborted then.
 */
export function createModelReader(
  box: HTMLDialogElement,
  editor: { whenReady(signal?: AbortSignal): Promise<boolean> },
  { meanwhile, read }: Reading,
): () => Promise<void> {
  let reading = new AbortController();
  box.addEventListener("close", () => {
    // The event comes a moment later, when the dialog may be open again.
    if (!box.open) reading.abort();
  });
  return async () => {
    reading.abort();
    reading = new AbortController();
    const { signal } = reading;
    meanwhile();
    await editor.whenReady(signal);
    if (!signal.aborted) await read(signal);
  };
}
