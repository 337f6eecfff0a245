/** A whole server for tests: free port, data of its own that go with it, limits out of the way. */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { RunningServer } from "./listen.ts";
import { serve } from "./serve.ts";
import { readSettings } from "./settings.ts";

export async function startTrialServer(appFolder: string, env: Record<string, string> = {}): Promise<RunningServer> {
  const dataFolder = await mkdtemp(join(tmpdir(), "zelvorn-data-"));
  const unlimited = { LOGINS_PER_MINUTE: "1000000", LOGINS_PER_DAY: "1000000", PAIRINGS_PER_MINUTE: "1000000" };
  const server = await serve(readSettings({ PORT: "0", DATA_DIR: dataFolder, ...unlimited, ...env }), appFolder);
  return {
    address: server.address,
    async close() {
      await server.close();
      await rm(dataFolder, { recursive: true, force: true });
    },
  };
}
