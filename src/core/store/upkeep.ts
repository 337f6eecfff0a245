/**
 * On a full disk a browser may answer a small write by clearing everything that the app has stored; a large one fails
 * without harm. So a large one goes ahead, once a minute.
 */
import { BOTH, type ProjectsDb, transact, type Writing } from "./projects-db.ts";

const TRIAL = "trial";
const TRIAL_BYTES = 1_000_000;
const VALID_MS = 60_000;

const lastTrials = new WeakMap<ProjectsDb, { at: number; hasRoom: boolean }>();

/**
 * For what the app writes by itself: cards, pictures, earlier records in their new form. Reading never depends on it, and
 * it fails at once while there is no room.
 */
export async function upkeep<Result>(db: ProjectsDb, work: (tx: Writing) => Promise<Result>): Promise<Result> {
  if (lastTrial(db)?.hasRoom === false) throw new Error("The disk was full a moment ago.");
  try {
    await findRoom(db);
    return await transact(db, BOTH, "readwrite", work);
  } catch (error) {
    lastTrials.set(db, { at: Date.now(), hasRoom: false });
    throw error;
  }
}

/** Refuses when the disk is full. */
export async function findRoom(db: ProjectsDb): Promise<void> {
  if (lastTrial(db)?.hasRoom) return;
  await transact(db, ["settings"], "readwrite", (tx) => tx.objectStore("settings").put(noise(), TRIAL));
  await transact(db, ["settings"], "readwrite", (tx) => tx.objectStore("settings").delete(TRIAL));
  lastTrials.set(db, { at: Date.now(), hasRoom: true });
}

function lastTrial(db: ProjectsDb) {
  const last = lastTrials.get(db);
  return last && Date.now() - last.at < VALID_MS ? last : undefined;
}

/** Anything else would be stored in less room. */
function noise(): Uint8Array {
  const bytes = new Uint8Array(TRIAL_BYTES);
  const most = 65_536;
  for (let at = 0; at < bytes.length; at += most) crypto.getRandomValues(bytes.subarray(at, at + most));
  return bytes;
}
