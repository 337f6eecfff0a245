/** Problem reports: what a person tells of a fault, with the last errors of their app. */
import { type Answer, anybody, type Call, malformed, type Paths, storable } from "./calls.ts";
import { reportLimit } from "./limits.ts";

async function report({ database, body }: Call): Promise<Answer> {
  const { text, image, ...details } = body;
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

export const reportPaths: Paths = {
  // The picture of a large screen as earlier versions of the app send it, and the last errors.
  "POST /report": { who: anybody, limit: reportLimit, body: { bytes: 2_700_000, values: 1000 }, answer: report },
};
