/** A whole server for tests: free port, data of its own that go with it, limits out of the way. */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { RunningServer } from "./listen.ts";
import { serve } from "./serve.ts";
import { readSettings } from "./settings.ts";

/** Without a built app it serves an empty page, which is enough for calls of the cloud API. */
export async function startTrialServer(
  builtApp?: string,
  env: Record<string, string> = {},
): Promise<RunningServer & { dataFolder: string }> {
  const folder = mkdtempSync(join(tmpdir(), "zelvorn-trial-"));
  const dataFolder = join(folder, "data");
  const unlimited = { LOGINS_PER_MINUTE: "1000000", LOGINS_PER_DAY: "1000000", PAIRINGS_PER_MINUTE: "1000000" };
  const settings = readSettings({ PORT: "0", DATA_DIR: dataFolder, ...unlimited, ...env });
  const server = await serve(settings, builtApp ?? emptyApp(join(folder, "app")));
  return {
    address: server.address,
    dataFolder,
    async close() {
      await server.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

function emptyApp(folder: string): string {
  mkdirSync(folder);
  writeFileSync(
    join(folder, "index.html"),
    `<meta http-equiv="content-security-policy" content="default-src 'self'">`,
  );
  return folder;
}
