/** Says for whom the server works next. */
import type { Caller } from "./calls.ts";

/** Waits for a place; what it returns gives the place back. */
type Enter = (caller: string) => Promise<() => void>;

/** So many are inside at once. Callers take turns, so each waits only as long as there are others, however much those ask. */
export function openPlaces(most: number): Enter {
  const lines = new Map<string, (() => void)[]>();
  let taken = 0;

  function admit() {
    for (const [caller, line] of lines) {
      if (taken === most) return;
      lines.delete(caller);
      const enter = line.shift();
      // Behind everybody else.
      if (line.length > 0) lines.set(caller, line);
      taken++;
      enter?.();
    }
  }

  return async (caller) => {
    await new Promise<void>((enter) => {
      const line = lines.get(caller) ?? [];
      line.push(enter);
      lines.set(caller, line);
      admit();
    });
    return () => {
      // The embedded database answers within the same breath, so that without a pause nobody else would even be heard.
      setTimeout(() => {
        taken--;
        admit();
      }, 1);
    };
  };
}

/** Works for so many callers at once. To those who have proven an account all strangers together are one. */
export function workInTurns(most: number) {
  const enter = openPlaces(most);
  const enterStrangers = openPlaces(Math.ceil(most / 2));

  return async <Result>({ account, network }: Caller, work: () => Promise<Result>): Promise<Result> => {
    const leaveStrangers = account ? undefined : await enterStrangers(network);
    const leave = await enter(account || "strangers");
    try {
      return await work();
    } finally {
      leave();
      leaveStrangers?.();
    }
  };
}
