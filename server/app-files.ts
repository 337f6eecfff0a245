/** Serves the built page and its files. */
import { existsSync, readFileSync } from "node:fs";
import type { IncomingMessage, ServerResponse } from "node:http";
import { join } from "node:path";
import sirv from "sirv";

export function appFiles(folder: string): (request: IncomingMessage, response: ServerResponse) => void {
  const policy = pagePolicy(folder);
  return sirv(folder, {
    // Looks at the folder anew each time, so that a build underneath a running server does no harm.
    dev: true,
    etag: true,
    brotli: true,
    setHeaders(response, path) {
      // Sent with every file: workers obey the policy of their own answer, not that of the page.
      response.setHeader("Content-Security-Policy", policy);
      response.setHeader("X-Content-Type-Options", "nosniff");
      response.setHeader("Referrer-Policy", "no-referrer");
      // The build puts a hash into the names under assets/.
      response.setHeader(
        "Cache-Control",
        path.startsWith("/assets/") ? "public, max-age=31536000, immutable" : "no-cache",
      );
    },
  });
}

/** The page's own policy, written once in its head; only the header can forbid other sites to frame the page. */
function pagePolicy(folder: string): string {
  const page = join(folder, "index.html");
  if (!existsSync(page)) throw new Error(`The app is not built: ${page} is missing.`);
  const [, policy] = /http-equiv="content-security-policy"\s+content="([^"]+)"/i.exec(readFileSync(page, "utf8")) ?? [];
  if (!policy) throw new Error(`${page} has no Content-Security-Policy.`);
  return `${policy}; frame-ancestors 'none'`;
}
