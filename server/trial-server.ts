/** A whole server for tests: free port, data of its own that go with it, limits out of the way. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { RunningServer } from "./listen.ts";
import { serve } from "./serve.ts";
import { readSettings } from "./settings.ts";

const LIMITS = [
  "LOGINS_PER_MINUTE",
  "LOGINS_PER_DAY",
  "LOGINS_PER_MINUTE_OVERALL",
  "PAIRINGS_PER_MINUTE",
  "SHARES_PER_DAY",
  "REPORTS_PER_DAY",
];
/** Models wait for whoever has this. */
export const MODERATION_KEY = "key-of-the-trials";
const UNLIMITED = Object.fromEntries(LIMITS.map((name) => [name, "1000000"]));

export async function startTrialServer(builtApp: string): Promise<RunningServer> {
  const dataFolder = mkdtempSync(join(tmpdir(), "zelvorn-data-"));
  const server = await serve(readSettings({ PORT: "0", DATA_DIR: dataFolder, MODERATION_KEY, ...UNLIMITED }), builtApp);
  return {
    address: server.address,
    async close() {
      await server.close();
      rmSync(dataFolder, { recursive: true, force: true });
    },
  };
}
