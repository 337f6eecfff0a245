import { validDocument } from "../model/project-document.ts";
import type { ProjectDocument, ProjectRecord } from "../model/types.ts";
import { putProject } from "./project-records.ts";
import { now, type ProjectsDb } from "./projects-db.ts";
import { upkeep } from "./upkeep.ts";

const TAKEN = "legacyMigrated";

/** The first version of the app kept one body list among the small settings; it becomes a project, once. */
export async function takeOverFirstModel(db: ProjectsDb, text: string | null): Promise<boolean> {
  if (await db.get("settings", TAKEN)) return false;
  const taken = upkeep(db, async (tx) => {
    const settings = tx.objectStore("settings");
    // Another window may have been first.
    if (await settings.get(TAKEN)) return false;
    await settings.put(true, TAKEN);
    const document = modelOf(text);
    if (document) await putProject(tx, projectOf(document));
    return Boolean(document);
  });
  // A full disk must not keep the app from starting; the next start tries again.
  return taken.catch(() => false);
}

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
