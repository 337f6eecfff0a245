import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo, Socket } from "node:net";

export type Responder = (request: IncomingMessage, response: ServerResponse) => Promise<void>;

export interface RunningServer {
  /** With a slash at its end. */
  address: string;
  /** Finishes the requests that are under way, and refuses new ones. */
  close(): Promise<void>;
}

/** A connection on which nothing moves for this long is given up; clients wait no longer either. */
const SILENCE = 180_000;

export async function listen(
  answer: Responder,
  { host, port, isFixed = false }: { host: string; port: number; isFixed?: boolean },
): Promise<RunningServer> {
  const connections = new Set<Socket>();
  /** Those on which a request is being answered. */
  const busy = new WeakSet<Socket>();
  const server = createServer((request, response) => {
    const { socket } = request;
    // Browsers and proxies wait for an answer before they ask again. Whoever doesn't could pile up requests without end.
    if (busy.has(socket)) {
      socket.destroy();
      return;
    }
    busy.add(socket);
    response.on("close", () => busy.delete(socket));
    response.on("finish", () => {
      if (server.listening) return;
      // A connection that is kept for more would hold up a server that is closing. Who is still sending sees the answer first.
      if (request.complete) socket.destroySoon();
      else socket.end();
    });
    answer(request, response).catch(({ message }: Error) => {
      console.error(new Date().toISOString(), message);
      if (response.headersSent) response.destroy();
      else response.writeHead(500).end();
    });
  });
  server.on("connection", (socket) => {
    connections.add(socket);
    socket.on("close", () => connections.delete(socket));
  });
  // Browsers open some in advance, and keep others for what they may ask next. Node's own way would also cut off an answer that
  // is still on its way to a slow client.
  server.closeIdleConnections = () => {
    for (const socket of connections) if (!busy.has(socket)) socket.destroy();
  };
  server.setTimeout(SILENCE);
  // A large project takes longer than the standard five minutes on a slow line.
  server.requestTimeout = 0;
  // Proxies and browsers use a connection again after minutes; a request that meets its end would be lost.
  server.keepAliveTimeout = SILENCE;
  server.listen(port, host);
  try {
    await once(server, "listening");
  } catch (error) {
    throw new Error(refusalToListen(error as NodeJS.ErrnoException, host, port, isFixed));
  }
  const { port: chosen } = server.address() as AddressInfo;
  return {
    address: `http://${host.includes(":") ? `[${host}]` : host}:${chosen}/`,
    close: () =>
      new Promise((done) => {
        // Ends the idle connections, too.
        server.close(() => done());
      }),
  };
}

function refusalToListen({ code, message }: NodeJS.ErrnoException, host: string, port: number, isFixed: boolean) {
  if (isFixed && (code === "EADDRINUSE" || code === "EACCES"))
    return `Port ${port} is in use. If Zelvorn runs there, open http://${host}:${port}/, else end what uses the port.`;
  if (code === "EADDRINUSE") return `Port ${port} is in use. Choose another one with PORT=…`;
  if (code === "EACCES") return `Port ${port} may only be opened by root. Choose one above 1023 with PORT=…`;
  if (code === "EADDRNOTAVAIL" || code === "ENOTFOUND") return `This machine has no address ${host}. Check HOST.`;
  return `The server could not start: ${message}`;
}
