/** One project in the database: its record, its saved versions and its card, which always change together. */
import type { ListedProject, ProjectRecord, RecoverySnapshot, StoredProject } from "../model/types.ts";
import { cardOf, type Hashed, pictureOn, putCard, readCard, removeCard } from "./cards.ts";
import type { Writing } from "./projects-db.ts";
import { addVersions, removeVersions } from "./saved-versions.ts";
import { forgetAllWork } from "./unfinished-work.ts";

/** `versions` come before those that the project has. */
export async function putProject(
  tx: Writing,
  record: ProjectRecord,
  versions: readonly RecoverySnapshot[] = [],
): Promise<ListedProject> {
  await addVersions(tx, record.id, versions);
  // Earlier versions of the app cannot save a project without the list.
  await tx.objectStore("projects").put({ ...record, recovery: [] });
  return putCard(tx, "projects", cardOf(record));
}

/** The card of a project as it is stored. What an earlier version of the app has written is put in order first. */
export async function settledCard(tx: Writing, stored: StoredProject): Promise<ListedProject & Hashed> {
  const card = await readCard(tx, "projects", stored.id);
  const isCurrent = isCardOf(stored, card);
  if (isCurrent && stored.recovery?.length === 0) return card;
  const { recovery, ...record } = stored;
  return putProject(tx, { ...record, ...(isCurrent && pictureOn(card)) }, recovery);
}

export const isCardOf = <Card extends ListedProject>(stored: StoredProject, card: Card | undefined): card is Card =>
  card?.revision === stored.revision && card.updatedAt === stored.updatedAt;

export async function removeProject(tx: Writing, id: string): Promise<void> {
  await tx.objectStore("projects").delete(id);
  await removeCard(tx, "projects", id);
  await removeVersions(tx, id);
  await forgetAllWork(tx, id);
}
