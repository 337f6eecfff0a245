/** Anonymous counts of used features and errors, sent only by people who agreed to it. */
import { isRecord } from "../../src/core/model/checks.ts";
import { type Answer, type Call, malformed, type Paths, readRecord, storable } from "./calls.ts";
import { countAttempt, telemetryLimit } from "./limits.ts";

const MAX_BATCH = 128_000;
const MOST_EVENTS = 25;

/** Counted for everybody together: the people were promised that their address is not noted. */
async function receive({ database, settings, request }: Call): Promise<Answer> {
  await countAttempt(database, telemetryLimit(settings), "everybody");
  const { clientId, version, platform, events } = await readRecord(request, MAX_BATCH);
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
          JSON.stringify(meta ?? {}),
        ],
      );
  });
  return { status: 200, body: {} };
}

export const telemetryPaths: Paths = { "POST /telemetry": receive };
