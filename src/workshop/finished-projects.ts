import type { ListedProject } from "../core/model/types.ts";

/** A project with a model, which can be priced and logged as printed. */
export interface FinishedProject {
  readonly id: string;
  /** With the name of the project that it belongs to. */
  readonly name: string;
  readonly bodyCount: number;
  readonly updatedAt: string;
}

/** The last changed first; an unreadable store has none. */
export async function loadFinishedProjects(list: () => Promise<readonly ListedProject[]>): Promise<FinishedProject[]> {
  const projects = await list().catch(() => []);
  const names = new Map(projects.map(({ id, name }) => [id, name]));
  return projects
    .filter(({ bodyCount }) => bodyCount > 0)
    .map(({ id, name, parentId, bodyCount, updatedAt }) => {
      const parent = names.get(parentId ?? "");
      return { id, name: parent ? `${parent} · ${name}` : name, bodyCount, updatedAt };
    });
}
