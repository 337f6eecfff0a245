/** Serves the built app from one address on this machine. */
import { createServer } from "node:http";
import { join } from "node:path";
import sirv from "sirv";

const app = sirv(join(import.meta.dirname, "../app"), { etag: true });
const port = Number(process.env.PORT ?? 4180);

const server = createServer((request, response) => app(request, response));
server.on("error", (error: NodeJS.ErrnoException) => {
  console.error(
    error.code === "EADDRINUSE"
      ? `Port ${port} is in use. Choose another one with PORT=… npm start.`
      : `The server could not start: ${error.message}`,
  );
  process.exit(1);
});
server.listen(port, "127.0.0.1", () => console.log(`Zelvorn runs at http://127.0.0.1:${port}/`));
