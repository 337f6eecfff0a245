/** The whole server: the app and the cloud API from one address. */
import type { IncomingMessage, ServerResponse } from "node:http";
import { appFiles } from "./app-files.ts";
import { type CloudApi, openCloudApi } from "./cloud/api.ts";
import { API_ROOT } from "./cloud/calls.ts";
import { listen, type RunningServer } from "./listen.ts";
import type { Settings } from "./settings.ts";

export async function serve(settings: Settings, appFolder: string): Promise<RunningServer> {
  const files = appFiles(appFolder);
  let cloud: CloudApi | undefined;

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = request.url ?? "/";
    if (url === "/healthz") {
      const health = (await cloud?.health()) ?? "starting";
      response.writeHead(health === "ok" ? 200 : 503, { "Cache-Control": "no-store" }).end(health);
    } else if (!url.startsWith(`${API_ROOT}/`)) await files(request, response);
    else if (cloud) {
      request.url = url.slice(API_ROOT.length);
      await cloud.answer(request, response);
    } else response.writeHead(503, { "Retry-After": "5" }).end();
  }

  // First the port, because the database takes a while and a port in use is known at once.
  const server = await listen(answer, settings);
  try {
    cloud = await openCloudApi(settings);
  } catch (error) {
    await server.close();
    throw error;
  }
  return {
    address: server.address,
    async close() {
      await server.close();
      await cloud?.close();
    },
  };
}
