/** The desktop companion: the app on a PC of its own, with the files and printers of this computer within reach. */
import type { IncomingMessage, ServerResponse } from "node:http";
import { appFiles } from "../app-files.ts";
import { listen, type RunningServer } from "../listen.ts";
import { type Answer, createServices } from "./services.ts";
import type { CompanionSettings } from "./settings.ts";

const HOST = "127.0.0.1";

export async function serveCompanion(settings: CompanionSettings, appFolder: string): Promise<RunningServer> {
  const files = appFiles(appFolder);
  const services = createServices(settings);
  const running = await listen(answer, { host: HOST, port: settings.port, isFixed: true });
  const own = new URL(running.address);

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = request.url ?? "/";
    // Any page in the browser reaches this port, also under a name of its own that leads here.
    if (request.headers.host !== own.host) {
      response.writeHead(403).end();
    } else if (url.startsWith("/__quomar/")) {
      const { status, content } = await serve(request, url);
      if (content) response.writeHead(status, { "content-type": "application/json" }).end(JSON.stringify(content));
      else response.writeHead(status).end();
    } else {
      await files(request, response);
    }
  }

  async function serve(request: IncomingMessage, url: string): Promise<Answer> {
    const { origin, "content-type": type = "" } = request.headers;
    if (origin !== own.origin) return { status: 403 };
    const service = services.get(url);
    if (!service) return { status: 404 };
    if (request.method !== "POST") return { status: 405 };
    if (type.split(";")[0]?.trim().toLowerCase() !== service.type) return { status: 415 };
    return service.answer(request);
  }

  return running;
}
