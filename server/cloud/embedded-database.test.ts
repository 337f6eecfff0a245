import { readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { openDatabase } from "./database.ts";
import { embedded } from "./trial-engines.ts";

vi.setConfig({ testTimeout: 180_000 });

test("what was replaced makes room for what comes next, in the tables and in the log", async () => {
  const { choice, remove } = embedded();
  const database = await openDatabase(choice);
  await database.query("INSERT INTO zelvorn.accounts VALUES ('a', 1, 1, 1, now(), now(), 1)");
  for (let edit = 0; edit < 40; edit++)
    await database.query(
      "INSERT INTO zelvorn.records VALUES ('a', 'a', 1, $1) ON CONFLICT (account, id) DO UPDATE SET blob = excluded.blob",
      [`${edit % 10}`.repeat(8_000_000)],
    );
  const sizes = readdirSync(choice.dataFolder, { recursive: true, encoding: "utf8" }).map(
    (file) => statSync(join(choice.dataFolder, file)).size,
  );
  expect(sizes.reduce((sum, size) => sum + size)).toBeLessThan(400e6);
  await database.close();
  remove();
});
