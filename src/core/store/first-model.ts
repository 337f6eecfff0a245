import { validDocument } from "../model/project-document.ts";
import type { ProjectDocument, StoredProject } from "../model/types.ts";
import { now, type ProjectsDb, transact } from "./projects-db.ts";

/** The first version of the app kept one body list among the small settings; it becomes a project, once. */
export const takeOverFirstModel = (db: ProjectsDb, text: string | null): Promise<boolean> =>
  transact(db, ["projects", "settings"], "readwrite", async (tx) => {
    const settings = tx.objectStore("settings");
    if (await settings.get("legacyMigrated")) return false;
    await settings.put(true, "legacyMigrated");
    const document = modelOf(text);
    if (document) await tx.objectStore("projects").put(projectOf(document));
    return Boolean(document);
  });

function modelOf(text: string | null): ProjectDocument | undefined {
  try {
    const document = { bodies: JSON.parse(text ?? ""), photoDraft: null };
    return validDocument(document) ? document : undefined;
  } catch {
    return undefined;
  }
}

function projectOf(document: ProjectDocument): StoredProject {
  const createdAt = now();
  return {
    id: "legacy-v1",
    name: "Můj původní model",
    parentId: null,
    createdAt,
    updatedAt: createdAt,
    revision: 1,
    document,
    thumbnail: null,
    thumbnailVersion: 0,
    recovery: [],
  };
}
