/** Problem reports: what a person tells of a fault, with the last errors of their app. */
import { type Answer, type Call, malformed, type Paths, readRecord, storable } from "./calls.ts";
import { countAttempt, reportLimit } from "./limits.ts";

const MAX_REPORT = 4_000_000;

async function report({ database, settings, request, caller }: Call): Promise<Answer> {
  await countAttempt(database, reportLimit(settings), caller);
  const { text, image, ...details } = await readRecord(request, MAX_REPORT);
  if (typeof text !== "string" || !text.trim()) throw malformed();
  const [made] = await database.query<{ id: number }>(
    "INSERT INTO zelvorn.reports (text, image, details) VALUES ($1, $2, $3) RETURNING id",
    [storable(text), isPicture(image) ? image : null, JSON.stringify(details)],
  );
  return { status: 201, body: { id: made?.id } };
}

/** An address of elsewhere would tell its owner when and where the report is read. */
const isPicture = (image: unknown) =>
  typeof image === "string" && /^data:image\/jpeg;base64,[A-Za-z0-9+/]+={0,2}$/.test(image);

export const reportPaths: Paths = { "POST /report": report };
