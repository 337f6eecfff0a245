/**
 * What the app writes by itself: cards, pictures, earlier records in their new form. Reading never depends on it, and it
 * waits while the disk is full. There a browser may answer a small write by clearing everything that the app has stored;
 * a large one fails without harm, so one goes ahead.
 */
import { BOTH, type ProjectsDb, transact, type Writing } from "./projects-db.ts";

const TRIAL = "trial";
const TRIAL_BYTES = 1_000_000;
const VALID_MS = 60_000;

const lastTrials = new WeakMap<ProjectsDb, { at: number; hasRoom: boolean }>();

/** One transaction over both stores; fails at once while there is no room. */
export async function upkeep<Result>(db: ProjectsDb, work: (tx: Writing) => Promise<Result>): Promise<Result> {
  const last = lastTrials.get(db);
  const isValid = last && Date.now() - last.at < VALID_MS;
  if (isValid && !last.hasRoom) throw new Error("The disk was full a moment ago.");
  try {
    if (!isValid) await tryRoom(db);
    return await transact(db, BOTH, "readwrite", work);
  } catch (error) {
    lastTrials.set(db, { at: Date.now(), hasRoom: false });
    throw error;
  }
}

async function tryRoom(db: ProjectsDb): Promise<void> {
  await transact(db, ["settings"], "readwrite", (tx) => tx.objectStore("settings").put(noise(), TRIAL));
  await transact(db, ["settings"], "readwrite", (tx) => tx.objectStore("settings").delete(TRIAL));
  lastTrials.set(db, { at: Date.now(), hasRoom: true });
}

/** Anything else would be stored in less room. */
function noise(): Uint8Array {
  const bytes = new Uint8Array(TRIAL_BYTES);
  const most = 65_536;
  for (let at = 0; at < bytes.length; at += most) crypto.getRandomValues(bytes.subarray(at, at + most));
  return bytes;
}
