import { once } from "node:events";
import { connect, type Socket } from "node:net";
import { expect, test, vi } from "vitest";
import { openDatabase } from "./database.ts";
import { embedded } from "./trial-engines.ts";
import { newToken, recordId, startMachine } from "./trial-machine.ts";

vi.setConfig({ testTimeout: 180_000 });

test("whoever sends or takes next to nothing holds up nobody, and nobody asks again before the answer", async () => {
  const { choice, remove } = embedded();
  const database = await openDatabase(choice);
  const { address, call, close } = await startMachine(database);
  const account = async (size: number) => {
    const token = newToken();
    await call("POST", "/link", "", { token });
    const { rev } = (await call("GET", "/records?since=0", token)).data;
    const put = { [recordId("a")]: "A".repeat(size) };
    return { token, push: () => call("POST", "/records", token, { baseRev: rev, put, del: [] }) };
  };
  const lines: Socket[] = [];
  const ask = async (request: string, token = "", headers = "") => {
    const line = connect(Number(new URL(address).port), "127.0.0.1");
    line.on("error", () => {});
    lines.push(line);
    await once(line, "connect");
    line.write(`${request} HTTP/1.1\r\nHost: trial\r\nAuthorization: Bearer ${token}\r\n${headers}\r\n`);
    return line;
  };
  const large = "Content-Type: application/json\r\nContent-Length: 60000000\r\n";
  for (let stranger = 0; stranger < 6; stranger++) {
    const { token, push } = await account(20_000_000);
    await push();
    await ask("POST /records", token, large);
    await ask("GET /records?since=0", token);
  }
  const member = await account(1_000_000);
  expect((await member.push()).status).toBe(200);
  expect(Object.keys((await call("GET", "/records?since=0", member.token)).data.changes)).toHaveLength(1);
  expect(lines.filter(({ destroyed, readableEnded }) => destroyed || readableEnded)).toEqual([]);

  const hasty = await ask("GET /gallery HTTP/1.1\r\nHost: trial\r\n\r\nGET /gallery");
  hasty.resume();
  await once(hasty, "close");

  for (const line of lines) line.destroy();
  await close();
  await database.close();
  // Windows removes no file that is still being closed.
  await vi.waitFor(remove);
});
