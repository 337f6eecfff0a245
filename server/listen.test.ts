import { once } from "node:events";
import { connect } from "node:net";
import { expect, test, vi } from "vitest";
import { listen } from "./listen.ts";

test("a server that closes finishes what it is answering, and waits for no connection on which nothing is asked", async () => {
  const host = "127.0.0.1";
  const held: (() => void)[] = [];
  const { address, close } = await listen(
    async (request, response) => {
      if (request.method === "POST") await new Promise<void>((letGo) => held.push(letGo));
      response.end("whole");
    },
    { host, port: 0 },
  );
  const push = fetch(address, { method: "POST" });
  const pushOnKeptLine = connect({ port: Number(new URL(address).port), host, allowHalfOpen: true });
  pushOnKeptLine.write("POST / HTTP/1.1\r\nHost: trial\r\nContent-Length: 0\r\n\r\n");
  // Opened in advance, in the middle of a question, and kept after an answer.
  for (const said of ["", "GET / HT", "GET / HTTP/1.1\r\nHost: trial\r\n\r\n"]) {
    const line = connect({ port: Number(new URL(address).port), host, allowHalfOpen: true });
    await once(line, "connect");
    line.on("error", () => {}).write(said);
    if (said.endsWith("\n")) await once(line, "data");
  }
  await vi.waitFor(() => expect(held).toHaveLength(2));
  const closed = close();
  for (const letGo of held) letGo();
  expect(await (await push).text()).toBe("whole");
  expect(String(await once(pushOnKeptLine, "data"))).toContain("whole");
  await closed;
});

test("a server that closes sends a slow client the whole of a large answer", async () => {
  const whole = 20_000_000;
  const { address, close } = await listen(async (_, response) => void response.end(Buffer.alloc(whole)), {
    host: "127.0.0.1",
    port: 0,
  });
  const answer = await fetch(address);
  const closed = close();
  expect((await answer.arrayBuffer()).byteLength).toBe(whole);
  await closed;
});
