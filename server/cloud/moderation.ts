/** What the moderator sees and decides: the models of the gallery, problem reports, and usage. */
import { type Answer, type Call, FEW_WORDS, malformed, type Paths, Refusal } from "./calls.ts";
import { type GalleryRow, HAS_WORDS, itemOf, selectModels, wordsIn } from "./gallery.ts";
import { moderator } from "./moderator.ts";

/** Strangers write the reports and the events, so the list bounds both their number and their length. */
async function overview({ database: { query }, query: asked }: Call): Promise<Answer> {
  const models = await query<GalleryRow>(
    `${selectModels(HAS_WORDS, ", is_reported")}
     ORDER BY status = 'pending' DESC, is_reported DESC, created_at DESC LIMIT 100`,
    [wordsIn(asked)],
  );
  const reports = await query(
    "SELECT id, received_at, left(text, 200) AS text FROM zelvorn.reports ORDER BY id DESC LIMIT 1000",
  );
  const usage = await query(
    `SELECT kind, event, left(meta, 500) AS meta, count(*) AS times, count(DISTINCT client) AS devices
     FROM (SELECT * FROM zelvorn.telemetry WHERE received_at > now() - interval '30 days'
           ORDER BY received_at DESC LIMIT 100000) AS latest
     GROUP BY 1, 2, 3 ORDER BY times DESC LIMIT 100`,
  );
  return { status: 200, body: { models: models.map(itemOf), reports, usage } };
}

/** Shows a model to everybody or to nobody. What was held against it is settled with that. */
async function decide({ database, id, body: { status } }: Call): Promise<Answer> {
  if (status !== "public" && status !== "hidden") throw malformed();
  await database.query("UPDATE zelvorn.gallery SET status = $2 WHERE id = $1", [id, status]);
  await database.query("DELETE FROM zelvorn.complaints WHERE item = $1", [id]);
  return { status: 200, body: {} };
}

/** A problem report as it was sent. */
async function report({ database, id }: Call): Promise<Answer> {
  const [found] = await database.query<{ text: string; details: string; image: string | null }>(
    "SELECT text, details, image FROM zelvorn.reports WHERE id::text = $1",
    [id],
  );
  if (!found) throw new Refusal(404, "Tohle hlášení už tu není.");
  return { status: 200, body: found };
}

export const moderationPaths: Paths = {
  "GET /moderation": { who: moderator, answer: overview },
  "GET /moderation/:id": { who: moderator, answer: report },
  "POST /moderation/:id": { who: moderator, body: FEW_WORDS, answer: decide },
};
