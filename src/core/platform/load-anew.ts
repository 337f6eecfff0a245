const PATIENCE_MS = 3_000;

/** By these the rooms know that the page goes. */
const ENDS = ["beforeunload", "visibilitychange", "pagehide"];

let isQuiet = false;

/** To be called before any room listens for the end of the page: a window calls its listeners in the order in which they came. */
export function canEndQuietly(): void {
  const hush = (event: Event) => isQuiet && event.stopImmediatePropagation();
  for (const end of ENDS) window.addEventListener(end, hush, { capture: true });
}

/** Whether the page would come back. In a browser it needs the server; elsewhere its files lie on the device. */
export const canLoadAnew = (): Promise<boolean> =>
  fetch(location.pathname, { cache: "no-store", signal: AbortSignal.timeout(PATIENCE_MS) }).then(
    ({ ok }) => ok,
    () => false,
  );

/**
 * Begins the page from scratch: what the last person did in it is gone with its memory, wherever it was. Without a connection
 * that has to wait; `meanwhile` is called then. What the page holds must be stored by now: it neither asks nor stores anything
 * more, as the device may belong to somebody else already. Unless that has failed.
 */
export async function loadAnew(meanwhile: () => void = () => {}, isStored = true): Promise<never> {
  isQuiet ||= isStored;
  if (!(await canLoadAnew())) {
    meanwhile();
    do await new Promise((later) => setTimeout(later, PATIENCE_MS));
    while (!(await canLoadAnew()));
  }
  // A page that is reloaded gets back what was typed into its fields.
  location.replace(location.pathname + location.search);
  return new Promise(() => {});
}
