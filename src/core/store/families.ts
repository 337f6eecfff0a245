/** Roots and their sub-projects, found through the indexes: reading the projects themselves takes 25 times as long. */
import type { IDBPObjectStore } from "idb";
import type { ProjectsSchema } from "./projects-db.ts";

type Projects = IDBPObjectStore<ProjectsSchema, ArrayLike<"projects" | "settings">, "projects", "readwrite">;

/** The names of all root projects but one. */
export async function rootNames(projects: Projects, except?: string): Promise<string[]> {
  if (!projects.indexNames.contains("name")) {
    const records = await projects.getAll();
    return records.filter(({ id, parentId }) => !parentId && id !== except).map(({ name }) => name);
  }
  const children = new Set(await projects.index("parentId").getAllKeys());
  const names: string[] = [];
  for (let at = await projects.index("name").openKeyCursor(); at; at = await at.continue()) {
    if (at.primaryKey !== except && !children.has(at.primaryKey)) names.push(at.key);
  }
  return names;
}

export async function subProjects(projects: Projects, root: string): Promise<string[]> {
  if (projects.indexNames.contains("parentId")) return projects.index("parentId").getAllKeys(root);
  const records = await projects.getAll();
  return records.filter(({ parentId }) => parentId === root).map(({ id }) => id);
}
