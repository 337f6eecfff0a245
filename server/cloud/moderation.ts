/** What the moderator sees and decides: models that wait or were complained about, problem reports, and usage. */
import { type Answer, type Call, malformed, type Paths, readRecord } from "./calls.ts";
import { type GalleryRow, itemOf, selectModels } from "./gallery.ts";
import { requireModerator } from "./moderator.ts";

async function overview(call: Call): Promise<Answer> {
  await requireModerator(call);
  const { query } = call.database;
  const models = await query<GalleryRow>(
    `${selectModels("status <> 'public' OR id IN (SELECT item FROM zelvorn.complaints)")}
     ORDER BY status = 'pending' DESC, created_at DESC LIMIT 100`,
  );
  const reports = await query(
    "SELECT id, received_at, text, details, image IS NOT NULL AS pictured FROM zelvorn.reports ORDER BY id DESC LIMIT 100",
  );
  const usage = await query(
    `SELECT kind, event, meta, count(*) AS times, count(DISTINCT client) AS devices FROM zelvorn.telemetry
     WHERE received_at > now() - interval '30 days'
     GROUP BY kind, event, meta ORDER BY times DESC LIMIT 100`,
  );
  return { status: 200, body: { models: models.map(itemOf), reports, usage } };
}

/** Shows a model to everybody or to nobody. What was held against it is settled with that. */
async function decide(call: Call): Promise<Answer> {
  await requireModerator(call);
  const { status } = await readRecord(call.request, 1000);
  if (status !== "public" && status !== "hidden") throw malformed();
  await call.database.query("UPDATE zelvorn.gallery SET status = $2 WHERE id = $1", [call.id, status]);
  await call.database.query("DELETE FROM zelvorn.complaints WHERE item = $1", [call.id]);
  return { status: 200, body: {} };
}

/** The picture of a problem report; they are too large for the list. */
async function picture(call: Call): Promise<Answer> {
  await requireModerator(call);
  const [report] = await call.database.query<{ image: string | null }>(
    "SELECT image FROM zelvorn.reports WHERE id::text = $1",
    [call.id],
  );
  return { status: 200, body: { image: report?.image ?? null } };
}

export const moderationPaths: Paths = {
  "GET /moderation": overview,
  "GET /moderation/:id": picture,
  "POST /moderation/:id": decide,
};
