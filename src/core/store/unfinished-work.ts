/**
 * What somebody has begun and not applied yet, until they come back to it. It lies beside the account's records and goes
 * with them, but is none: it doesn't travel to other devices.
 */
import { lasting } from "./local-db.ts";
import { openProjectsDb, rangeUnder, type Writing } from "./projects-db.ts";
import { findRoom, upkeep } from "./upkeep.ts";

/** One connection: a page that is being hidden has no time to open another. */
const database = lasting(openProjectsDb);

/**
 * `room` names where the work is done, or the project that it goes away with; `id` the part or paper that it belongs to; `window`
 * whose work it is, where several may be at it.
 */
export type Place = readonly [room: string, id: string, ...window: string[]];

const keyOf = (place: Place): string[] => ["unfinished", ...place];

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

/** What lies at the other places gives way to it. */
export const keepWork = async (place: Place, work: unknown, ...others: readonly Place[]): Promise<unknown> =>
  upkeep(await database(), (tx) => {
    const store = tx.objectStore("settings");
    const written = [...others.map((other) => store.delete(keyOf(other))), store.put(work, keyOf(place))];
    // Nor can it say later that this was all.
    tx.commit();
    return Promise.all(written);
  });

export const keptWork = async (place: Place): Promise<unknown> => (await database()).get("settings", keyOf(place));

/** What all windows have begun on it. */
export async function allKeptWork(room: string, id: string): Promise<{ place: Place; work: unknown }[]> {
  const { store } = (await database()).transaction("settings");
  const range = rangeUnder("unfinished", room, id);
  const [keys, works] = await Promise.all([store.getAllKeys(range), store.getAll(range)]);
  return keys.map((key, at) => ({ place: [room, id, ...key.slice(3)], work: works[at] }));
}

export async function forgetWork(...places: readonly Place[]): Promise<void> {
  const tx = (await database()).transaction("settings", "readwrite");
  const forgotten = places.map((place) => tx.store.delete(keyOf(place)));
  // As above.
  tx.commit();
  await Promise.all([...forgotten, tx.done]);
}

export const forgetAllWork = (tx: Writing, room: string): Promise<void> =>
  tx.objectStore("settings").delete(rangeUnder("unfinished", room));
