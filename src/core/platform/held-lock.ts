/** Shows the other windows that this one is at something, until the returned function is called or the page is gone. */
export function holdLock(name: string): () => void {
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  void navigator.locks.request(name, { mode: "shared" }, () => released);
  return release;
}

/** All that some window holds at this moment. */
export const heldLocks = async (): Promise<ReadonlySet<string | undefined>> =>
  new Set((await navigator.locks.query()).held?.map(({ name }) => name));
