import { validDocument } from "../model/project-document.ts";
import type { ProjectDocument, ProjectRecord } from "../model/types.ts";
import { putProject } from "./project-records.ts";
import { BOTH, now, type ProjectsDb, transact } from "./projects-db.ts";

/** The first version of the app kept one body list among the small settings; it becomes a project, once. */
export const takeOverFirstModel = (db: ProjectsDb, text: string | null): Promise<boolean> =>
  transact(db, BOTH, "readwrite", async (tx) => {
    const settings = tx.objectStore("settings");
    if (await settings.get("legacyMigrated")) return false;
    await settings.put(true, "legacyMigrated");
    const document = modelOf(text);
    if (document) await putProject(tx, projectOf(document));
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

function projectOf(document: ProjectDocument): ProjectRecord {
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
  };
}
