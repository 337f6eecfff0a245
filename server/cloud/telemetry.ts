/** Anonymous counts of used features and errors, sent only by people who agreed to it. */
import { isRecord } from "../../src/core/model/checks.ts";
import { type Answer, anybody, type Call, malformed, type Paths, storable } from "./calls.ts";
import { telemetryLimit } from "./limits.ts";

const MOST_EVENTS = 25;
/** Of what an event says besides its name; the app sends less. */
const LONGEST_META = 4000;

async function receive({ database, body }: Call): Promise<Answer> {
  const { clientId, version, platform, events } = body;
  if (!Array.isArray(events) || events.length > MOST_EVENTS || !events.every(isRecord)) throw malformed();
  const sender = [clientId, version, platform].map((value) => storable(String(value).slice(0, 32)));
  await database.transaction(async ({ query }) => {
    for (const { kind, event, meta } of events)
      await query(
        "INSERT INTO zelvorn.telemetry (client, version, platform, kind, event, meta) VALUES ($1, $2, $3, $4, $5, $6)",
        [
          ...sender,
          kind === "error" ? "error" : "event",
          storable(String(event ?? "").slice(0, 64)),
          JSON.stringify(meta ?? {}).slice(0, LONGEST_META),
        ],
      );
  });
  return { status: 200, body: {} };
}

export const telemetryPaths: Paths = {
  "POST /telemetry": { who: anybody, limit: telemetryLimit, body: { bytes: 128_000, values: 2000 }, answer: receive },
};
