/** What the gallery keeps of a model, whatever version of the app has sent it. */
import { galleryPayload } from "../../src/cloud/gallery/publication.ts";
import { publicModel } from "../../src/core/model/for-others.ts";
import { parseProject } from "../../src/core/model/project-document.ts";
import type { Database } from "./database.ts";

interface SentModel {
  title: string;
  project: string;
  /** A JPEG picture as base64. */
  thumb: string;
}

/** A plain dark surface. */
const NO_PICTURE =
  "/9j/2wBDAF9fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX19fX1//wAALCAABAAEBAREA/8QAFAABAAAAAAAAAAAAAAAAAAAABP/EABQQAQAAAAAAAAAAAAAAAAAAAAD/2gAIAQEAAD8AO//Z";

/** Fails on what is no project, and where nothing of it is shown. */
export function publicPart({ title, project, thumb }: SentModel) {
  const { document } = parseProject(project);
  const model = publicModel(document);
  const parts = model.bodies.length;
  if (!parts) throw new Error("All parts are hidden.");
  // The pictures of earlier versions show what is hidden, too.
  return { project: galleryPayload(title, model), parts, thumb: parts < document.bodies.length ? NO_PICTURE : thumb };
}

/**
 * Models from before lose what was never meant for everybody. One by one: together they would take as much room again as the
 * whole gallery, and hold up the start for as long. Wherever it breaks off, it goes on from there.
 */
export async function stripModels({ query }: Database): Promise<void> {
  for (const { id } of await query<{ id: string }>("SELECT id FROM zelvorn.gallery WHERE NOT is_stripped")) {
    const [sent] = await query<SentModel>(
      "SELECT title, convert_from(project, 'UTF8') AS project, thumb FROM zelvorn.gallery WHERE id = $1",
      [id],
    );
    const kept = sent && readable(sent);
    if (kept)
      await query(
        "UPDATE zelvorn.gallery SET project = convert_to($2, 'UTF8'), parts = $3, thumb = $4, is_stripped = true WHERE id = $1",
        [id, kept.project, kept.parts, kept.thumb],
      );
    // Nobody could open it, but everybody could read it.
    else await query("UPDATE zelvorn.gallery SET status = 'hidden', is_stripped = true WHERE id = $1", [id]);
  }
}

function readable(sent: SentModel) {
  try {
    return publicPart(sent);
  } catch {
    return undefined;
  }
}
