/**
 * What a list shows of a project or a library item, kept beside the record: nobody reads megabytes for a name. An earlier
 * version of the app, maybe still open in another window, writes records without their cards. So a list looks for records
 * that have none, and whoever reads a record brings its card up to date.
 */
import type { ListedItem, ListedProject, ProjectDocument } from "../model/types.ts";
import { type ProjectsDb, type Reading, rangeUnder, type Writing } from "./projects-db.ts";
import { upkeep } from "./upkeep.ts";

interface Cards {
  projects: ListedProject & Hashed;
  library: ListedItem & Hashed;
}
export interface Hashed {
  /** Of the record as other devices know it, from the first time that they are asked about it. */
  readonly hash?: string;
}
type Kind = keyof Cards;

const cardKey = (kind: Kind, id: string) => ["card", kind, id];

export const readCard = async <Name extends Kind>(tx: Reading, kind: Name, id: string) =>
  (await tx.objectStore("settings").get(cardKey(kind, id))) as Cards[Name] | undefined;

export async function putCard<Name extends Kind>(tx: Writing, kind: Name, card: Cards[Name]): Promise<Cards[Name]> {
  await tx.objectStore("settings").put(card, cardKey(kind, card.id));
  return card;
}

export const removeCard = (tx: Writing, kind: Kind, id: string) => tx.objectStore("settings").delete(cardKey(kind, id));

/** Changes a card alone, so that nobody waits for it who reads or saves a record. True when `change` gave another one. */
export const changeCard = <Name extends Kind>(
  db: ProjectsDb,
  kind: Name,
  id: string,
  change: (card: Cards[Name]) => Cards[Name] | undefined,
): Promise<boolean> =>
  upkeep(db, async (tx) => {
    const settings = tx.objectStore("settings");
    const card = (await settings.get(cardKey(kind, id))) as Cards[Name] | undefined;
    const changed = card && change(card);
    if (changed) await settings.put(changed, cardKey(kind, id));
    return Boolean(changed);
  });

/** The cards of the records that are there, the ids of those that have none, and of cards whose records are gone. */
export async function readCards<Name extends Kind>(tx: Reading, kind: Name, ids: readonly string[]) {
  const stored = (await tx.objectStore("settings").getAll(rangeUnder("card", kind))) as Cards[Name][];
  const carded = new Set(stored.map(({ id }) => id));
  const there = new Set(ids);
  return {
    cards: stored.filter(({ id }) => there.has(id)),
    missing: ids.filter((id) => !carded.has(id)),
    orphans: [...carded].filter((id) => !there.has(id)),
  };
}

/** A damaged record has a card too, or it could never be deleted. */
export const cardOf = <Entry extends { document: ProjectDocument }>({ document, ...entry }: Entry) => ({
  ...entry,
  bodyCount: document?.bodies?.length ?? 0,
});

/** Pictures are drawn later than the record is written, and only the card learns of them. */
export const pictureOn = ({ thumbnail, thumbnailVersion }: ListedProject | ListedItem) => ({
  thumbnail: thumbnail ?? null,
  thumbnailVersion: thumbnailVersion ?? 0,
});
