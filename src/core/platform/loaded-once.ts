/** Parts of the app that are loaded when they are first needed, not at the start. */
import { Refusal } from "../model/refusal.ts";
import { unlessAborted } from "./waiting.ts";

const OFFLINE = "Tuhle část aplikace se nepodařilo načíst. Zkontroluj připojení a zkus to znovu.";
const OUTDATED = "Je nová verze, načti stránku znovu.";

interface Loading {
  /** What the person reads after a failure. */
  readonly failure?: string;
  /** The longest that nothing may come, in milliseconds. */
  readonly limit?: number;
}

/** For what is so large that a slow line takes minutes for it. */
export interface Arrival {
  /** Something has come, and the limit begins anew. */
  goOn(): void;
  /** Aborted when nothing came for too long. */
  readonly signal: AbortSignal;
}

/** Loads with the first call, once for all; a failure is forgotten, and the next call tries again. */
export function loadedOnce<Part>(
  load: (arrival: Arrival) => Promise<Part>,
  { failure = OFFLINE, limit = 60_000 }: Loading = {},
): () => Promise<Part> {
  let loading: Promise<Part> | undefined;
  return () => {
    loading ??= inTime(limit, load).catch(async (cause) => {
      loading = undefined;
      throw new Refusal(await whyNotLoaded(failure), { cause, reason: "not-loaded" });
    });
    return loading;
  };
}

/** What to say of a file that didn't come: a newer version of the app on the server has taken the place of its files. */
export const whyNotLoaded = async (otherwise = OFFLINE): Promise<string> =>
  (await isOutdated()) ? OUTDATED : otherwise;

const ANSWER_MS = 5_000;

/** Every version of the page names another script. */
async function isOutdated(): Promise<boolean> {
  const script = globalThis.document?.querySelector('script[type="module"]')?.getAttribute("src");
  if (!script) return false;
  try {
    const page = new URL(location.pathname, location.href);
    const answer = await fetch(page, { cache: "no-store", signal: AbortSignal.timeout(ANSWER_MS) });
    const text = answer.ok ? await answer.text() : "";
    // A page of somebody else, such as the login of a public network, names none of ours.
    return text.includes('id="boot-message"') && !text.includes(script);
  } catch {
    return false;
  }
}

async function inTime<Part>(limit: number, load: (arrival: Arrival) => Promise<Part>): Promise<Part> {
  const silence = new AbortController();
  const { signal } = silence;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const goOn = () => {
    clearTimeout(timer);
    timer = setTimeout(() => silence.abort(new Error(`Nothing came within ${limit} ms.`)), limit);
  };
  goOn();
  try {
    return await unlessAborted(load({ goOn, signal }), signal);
  } finally {
    clearTimeout(timer);
  }
}

/** Lets the browser keep files at hand for those who ask for them next, but can't tell how much of them has come. */
export async function fetchAhead(files: readonly string[], { goOn, signal }: Arrival): Promise<void> {
  const read = async (file: string) => {
    const { body } = await fetch(file, { signal });
    await body?.pipeTo(new WritableStream({ write: goOn }));
  };
  await Promise.all(files.map(read));
}
