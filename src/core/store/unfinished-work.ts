/**
 * What somebody has begun and not applied yet, until they come back to it. It lies beside the account's records and goes
 * with them, but is none: it doesn't travel to other devices.
 */
import { withDatabase } from "./local-db.ts";
import { openProjectsDb } from "./projects-db.ts";
import { upkeep } from "./upkeep.ts";

/** `room` names what the work is done in, `id` the part or paper that it belongs to. */
const placeOf = (room: string, id: string): string[] => ["unfinished", room, id];

export const keepWork = (room: string, id: string, work: unknown): Promise<unknown> =>
  withDatabase(openProjectsDb(), (db) => upkeep(db, (tx) => tx.objectStore("settings").put(work, placeOf(room, id))));

export const keptWork = (room: string, id: string): Promise<unknown> =>
  withDatabase(openProjectsDb(), (db) => db.get("settings", placeOf(room, id)));

export const forgetWork = (room: string, id: string): Promise<void> =>
  withDatabase(openProjectsDb(), (db) => db.delete("settings", placeOf(room, id)));
