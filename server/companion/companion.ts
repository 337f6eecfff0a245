/** The desktop companion: the app on a PC of its own, with the files of this computer within reach. */
import type { IncomingMessage, ServerResponse } from "node:http";
import { appFiles } from "../app-files.ts";
import { listen, type RunningServer } from "../listen.ts";
import { keepBackup } from "./backups.ts";
import type { CompanionSettings } from "./settings.ts";

const HOST = "127.0.0.1";

/** What the app may ask of this computer; each answers with a status. */
type Service = (request: IncomingMessage, settings: CompanionSettings) => Promise<number>;
const SERVICES: Readonly<Record<string, Service>> = {
  "/__quomar/backup": async (request, { backupFolder, backupsKept }) =>
    (await keepBackup(request, backupFolder, backupsKept)) ? 204 : 400,
  // The app tells every host the account's token. Nothing here needs it, so it is not kept.
  "/__quomar/sync-key": async (request) => {
    request.resume();
    return 204;
  },
};

export async function serveCompanion(settings: CompanionSettings, appFolder: string): Promise<RunningServer> {
  const files = appFiles(appFolder);
  const running = await listen(answer, { host: HOST, port: settings.port });
  const own = new URL(running.address);

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = request.url ?? "/";
    // Any page in the browser reaches this port, also under a name of its own that leads here.
    if (request.headers.host !== own.host) response.writeHead(403).end();
    else if (url.startsWith("/__quomar/")) response.writeHead(await serviceStatus(request, url)).end();
    else await files(request, response);
  }

  async function serviceStatus(request: IncomingMessage, url: string): Promise<number> {
    const { origin, "content-type": type = "" } = request.headers;
    if (origin !== own.origin) return 403;
    const service = Object.hasOwn(SERVICES, url) ? SERVICES[url] : undefined;
    if (!service) return 404;
    if (request.method !== "POST") return 405;
    if (!/^application\/json\b/i.test(type)) return 415;
    return service(request, settings);
  }

  return running;
}
