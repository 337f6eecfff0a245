/**
 * What somebody has begun and not applied yet, until they come back to it. It lies beside the account's records and goes
 * with them, but is none: it doesn't travel to other devices.
 */
import { lasting } from "./local-db.ts";
import { openProjectsDb, rangeUnder, type Writing } from "./projects-db.ts";
import { findRoom, upkeep } from "./upkeep.ts";

/** One connection: a page that is being hidden has no time to open another. */
const database = lasting(openProjectsDb);

/** `room` names where the work is done, or the project that it goes away with; `id` the part or paper that it belongs to. */
const placeOf = (room: string, id: string): string[] => ["unfinished", room, id];

/** To be called before the work begins: a page that goes away has time for one step only. */
export function expectWork(): Promise<void> {
  looking ??= database()
    .then(findRoom)
    .finally(() => {
      looking = undefined;
    });
  return looking;
}
let looking: Promise<void> | undefined;

export const keepWork = async (room: string, id: string, work: unknown): Promise<unknown> =>
  upkeep(await database(), (tx) => {
    const written = tx.objectStore("settings").put(work, placeOf(room, id));
    // Nor can it say later that this was all.
    tx.commit();
    return written;
  });

export const keptWork = async (room: string, id: string): Promise<unknown> =>
  (await database()).get("settings", placeOf(room, id));

export const forgetWork = async (room: string, id: string): Promise<void> =>
  (await database()).delete("settings", placeOf(room, id));

export const forgetAllWork = (tx: Writing, room: string): Promise<void> =>
  tx.objectStore("settings").delete(rangeUnder("unfinished", room));
