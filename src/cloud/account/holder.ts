/**
 * Whose rows lie on this device, said by the database that they lie in. Browsers store the settings up to a minute later than
 * the rows: after a power cut the login and the settings may still be those of the person before. They count only when they
 * name the same owner.
 */
import { withDatabase } from "../../core/store/local-db.ts";
import { openProjectsDb, transact } from "../../core/store/projects-db.ts";
import { findRoom } from "../../core/store/upkeep.ts";

export interface Owner {
  /** Tells accounts apart; the key doesn't follow from it. */
  readonly account: string;
  /** As it was typed at login; empty after a login by key. */
  readonly user: string;
}

/** From the moment when everything of one person lies aside until everything of the next one is here: what is here can go. */
export const NOBODY: Owner = { account: "nobody", user: "" };

export interface Holder {
  readonly owner: Owner;
  /** When this was written. */
  readonly at?: number;
  /** They have logged out since. */
  readonly hasLeft?: boolean;
  /** Their settings when they came. */
  readonly settings?: ReadonlyMap<string, string>;
  /** Whose records come along to the next account. */
  readonly coming?: { readonly from: string; readonly to: string; readonly isWhole: boolean } | undefined;
  /** By account: whose records it was asked about first and hasn't taken along, as long as nothing was made in it here. */
  readonly refused?: ReadonlyMap<string, Owner>;
}

const PLACE = "holder";

/** Nothing on a new device, and where the rows are those of an earlier version of the app. */
export const readHolder = (): Promise<Holder | undefined> =>
  withDatabase(openProjectsDb(), (db) => db.get("settings", PLACE) as Promise<Holder | undefined>);

export const writeHolder = (holder: Holder): Promise<unknown> =>
  withDatabase(openProjectsDb(), async (db) => {
    await findRoom(db);
    return transact(db, ["settings"], "readwrite", (tx) =>
      tx.objectStore("settings").put({ ...holder, at: Date.now() }, PLACE),
    );
  });
