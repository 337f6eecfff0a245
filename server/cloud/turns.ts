import { setImmediate } from "node:timers/promises";
import type { Database } from "./database.ts";

/**
 * Lets everybody wait for the database only as long as there are others, however much each of them asks: a caller's
 * statements follow one another.
 */
export function inTurns(database: Database): (caller: string) => Database {
  const last = new Map<string, Promise<unknown>>();

  async function inTurn<Result>(caller: string, work: () => Promise<Result>): Promise<Result> {
    const turn = last.get(caller)?.then(work) ?? work();
    // The embedded database answers within the same breath, so that without a pause nobody else would even be heard.
    const end = turn.catch(() => {}).then(() => setImmediate());
    last.set(caller, end);
    try {
      return await turn;
    } finally {
      if (last.get(caller) === end) last.delete(caller);
    }
  }

  return (caller) => ({
    ...database,
    query: (...statement) => inTurn(caller, () => database.query(...statement)),
    transaction: (work) => inTurn(caller, () => database.transaction(work)),
  });
}
