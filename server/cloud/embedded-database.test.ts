/*
 * Runs the embedded engine on real folders and measures what it leaves there. The first two tests
 * write hundreds of megabytes and weigh the files, before the database is closed and the folder
 * removed. The last one stops the migrations halfway and replaces what `statfs` says of the disk,
 * so that it needs no full one.
 */
import { readdirSync, type StatsFs, statSync } from "node:fs";
import { statfs } from "node:fs/promises";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { openDatabase } from "./database.ts";
import { embeddedDatabase } from "./embedded-database.ts";
import { emptyRecords } from "./large-deletions.ts";
import { migrate, STEPS } from "./migrations.ts";
import { embedded } from "./trial-engines.ts";

// With `spy` the real functions keep working until a test replaces one.
vi.mock("node:fs/promises", { spy: true });
vi.setConfig({ testTimeout: 180_000 });

const sizeOf = (folder: string): number =>
  readdirSync(folder, { recursive: true, encoding: "utf8" })
    .map((file) => statSync(join(folder, file)).size)
    .reduce((sum, size) => sum + size);

test("what was replaced makes room for what comes next, in the tables and in the log", async () => {
  const { choice, remove } = embedded();
  const database = await openDatabase(choice);
  await database.query("INSERT INTO zelvorn.accounts VALUES ('a', 1, 1, 1, now(), now(), 1)");
  // Forty edits send 320 MB to a single row. Each is a statement of its own, so the tidying gets
  // its turn after each.
  for (let edit = 0; edit < 40; edit++)
    await database.query(
      "INSERT INTO zelvorn.records VALUES ('a', 'a', 1, $1) ON CONFLICT (account, id) DO UPDATE SET blob = excluded.blob",
      [`${edit % 10}`.repeat(8_000_000)],
    );
  expect(sizeOf(choice.dataFolder)).toBeLessThan(400e6);
  await database.close();
  remove();
});

test("a large account that is deleted doesn't fill the disk with its log", async () => {
  const { choice, remove } = embedded();
  const database = await openDatabase(choice);
  await database.query("INSERT INTO zelvorn.accounts VALUES ('a', 1, 1, 1, now(), now(), 1)");
  for (let record = 0; record < 30; record++)
    await database.query("INSERT INTO zelvorn.records VALUES ('a', $1, 1, repeat('A', 10000000))", [`${record}`]);
  // Measured before the commit, because afterwards the tidying that follows each write could
  // shorten the log, too.
  await database.transaction(async (queries) => {
    await emptyRecords(queries, "a");
    expect(sizeOf(join(choice.dataFolder, "postgres/pg_wal"))).toBeLessThan(200e6);
  });
  // A sum over no rows would be null, so 0 also shows that records are still there, with empty
  // blobs.
  expect(await database.query("SELECT sum(octet_length(blob))::integer AS bytes FROM zelvorn.records")).toEqual([
    { bytes: 0 },
  ]);
  await database.close();
  remove();
});

test("an update that would fill the disk says how much it needs, and leaves everything as it was", async () => {
  const { choice, remove } = embedded();
  // Opened without `openDatabase`, which would run all the steps at once.
  const database = await embeddedDatabase(choice.dataFolder);
  const columnType = async () =>
    (await database.query("SELECT pg_typeof(project)::text AS type FROM zelvorn.gallery"))[0];
  await migrate(database, STEPS.slice(0, 8));
  await database.query("INSERT INTO zelvorn.accounts VALUES ('a', 1, 1, 1, now(), now(), 1)");
  await database.query(
    `INSERT INTO zelvorn.gallery (id, account, status, title, author, description, tags, license, parts, words, project, thumb)
     VALUES ('a', 'a', 'public', '', '', '', '', '', 1, '', repeat('compressed so far', 3000000), '')`,
  );
  // 300 MB is more than the 256 MB that any transaction asks for, so the refusal has to come from
  // the migration's own reckoning.
  vi.mocked(statfs).mockResolvedValue({ bsize: 1, bavail: 300e6 } as StatsFs);
  await expect(migrate(database)).rejects.toThrow("MB must be free on the disk");
  expect(await columnType()).toEqual({ type: "text" });
  vi.mocked(statfs).mockReset();
  await migrate(database);
  expect(await columnType()).toEqual({ type: "bytea" });
  await database.close();
  remove();
});
