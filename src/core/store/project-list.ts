/** The list of all projects, from their cards. A project of an earlier version of the app gets its card when it is first listed. */
import type { ListedProject } from "../model/types.ts";
import { cardOf, readCards } from "./cards.ts";
import { removeProject, settledCard } from "./project-records.ts";
import type { ProjectList } from "./projects.ts";
import { BOTH, newestFirst, type ProjectsDb, type Reading, transact } from "./projects-db.ts";
import { upkeep } from "./upkeep.ts";

/** How long a list may keep others waiting. With saved versions inside, a record of an earlier version can take half a second. */
const PATIENCE_MS = 200;

export function projectLister(db: ProjectsDb): () => Promise<ProjectList> {
  /** Cards that a full disk didn't take. */
  const unwritten = new Map<string, ListedProject>();

  async function firstCard(id: string): Promise<ListedProject | undefined> {
    try {
      return await settle(db, id);
    } catch {
      const card = await readAnew(db, id);
      if (card) unwritten.set(id, card);
      return card;
    }
  }

  return async () => {
    const { cards, missing, orphans } = await transact(db, BOTH, "readonly", async (tx) =>
      readCards(tx, "projects", await tx.objectStore("projects").getAllKeys()),
    );
    if (orphans.length) await sweep(db, orphans).catch(() => {});
    const left = missing.filter((id) => !unwritten.has(id));
    cards.push(...missing.flatMap((id) => unwritten.get(id) ?? []));
    const end = Date.now() + PATIENCE_MS;
    while (left.length && Date.now() < end) {
      const card = await firstCard(left.pop() as string);
      if (card) cards.push(card);
    }
    return { projects: newestFirst(cards, "updatedAt"), isComplete: !left.length };
  };
}

/** Removes what an earlier version of the app has left behind of projects that it removed. */
const sweep = (db: ProjectsDb, ids: readonly string[]) =>
  upkeep(db, async (tx) => {
    for (const id of ids) if (!(await tx.objectStore("projects").getKey(id))) await removeProject(tx, id);
  });

/** Brings what lies beside a project in line with its record. */
export const settle = (db: ProjectsDb, id: string): Promise<ListedProject | undefined> =>
  upkeep(db, async (tx) => {
    const stored = await tx.objectStore("projects").get(id);
    return stored && settledCard(tx, stored);
  });

/** A project as it is listed, from its record. */
export async function readAnew(db: ProjectsDb, id: string): Promise<ListedProject | undefined> {
  const stored = await transact(db, ["projects"], "readonly", (tx) => tx.objectStore("projects").get(id));
  if (!stored) return undefined;
  const { recovery, ...project } = stored;
  return cardOf(project);
}

/** Every project, for questions that a transaction asks about all of them. */
export async function allCards(tx: Reading): Promise<ListedProject[]> {
  const projects = tx.objectStore("projects");
  const { cards, missing } = await readCards(tx, "projects", await projects.getAllKeys());
  for (const id of missing) {
    const stored = await projects.get(id);
    if (stored) cards.push(cardOf(stored));
  }
  return cards;
}
