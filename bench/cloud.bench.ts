/*
 * Times how records travel between devices and the cloud server, on an embedded PostgreSQL and,
 * where a trial server can be started, on an existing one too. For each engine it opens a
 * database, starts a machine over it and fills one account through the same calls that the
 * benchmarks use, all before the first measurement.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, bench, describe } from "vitest";
import { openDatabase } from "../server/cloud/database.ts";
import { newToken, recordId, startMachine } from "../server/cloud/trial-machine.ts";
import { hasPostgres, startTrialPostgres } from "../server/trial-postgres.ts";

const once = { iterations: 3, time: 0, warmupIterations: 1, warmupTime: 0 };

const dataFolder = mkdtempSync(join(tmpdir(), "zelvorn-bench-"));
const postgres = hasPostgres ? await startTrialPostgres() : undefined;
/**
 * Runs in the order of pushing, so each machine closes before the database under it.
 */
const closing: (() => Promise<void>)[] = [];
afterAll(async () => {
  for (const close of closing) await close();
  postgres?.stop();
  rmSync(dataFolder, { recursive: true });
});

const engines = [{ engine: "embedded PostgreSQL", databaseUrl: "" }];
if (postgres) engines.push({ engine: "existing PostgreSQL", databaseUrl: postgres.url });

for (const { engine, databaseUrl } of engines) {
  const database = await openDatabase({ dataFolder, databaseUrl, databaseConnections: 5 });
  const { call, close } = await startMachine(database);
  closing.push(close, () => database.close());
  const account = async () => {
    const token = newToken();
    await call("POST", "/link", "", { token });
    return token;
  };
  // With `since` at 0 it asks for all records, which is what a first login does.
  const revOf = async (token: string, since = 0) => (await call("GET", `/records?since=${since}`, token)).data.rev;

  const full = await account();
  // 50 batches of 40 records with 100,000 characters make the 200 MB. Each write has to name the
  // revision that the one before it returned.
  for (let batch = 0, rev = await revOf(full); batch < 50; batch++) {
    const put = Object.fromEntries(
      Array.from({ length: 40 }, (_, n) => [recordId(`${batch}/${n}`), "A".repeat(100_000)]),
    );
    ({ rev } = (await call("POST", "/records", full, { baseRev: rev, put, del: [] })).data);
  }
  const shared = await account();

  describe(engine, () => {
    bench("a first login with 200 MB of records", async () => void (await revOf(full)), once);
    bench(
      "8 devices push a record of 100 kB each to one account, until all are in",
      async () => {
        await Promise.all(
          Array.from({ length: 8 }, async (_, device) => {
            const put = { [recordId(`${device}`)]: "A".repeat(100_000) };
            // The 409 only lets the loop begin. A device that loses the race gets a real 409,
            // fetches what came since its revision and pushes again on the newer one.
            for (let rev = 0, status = 409; status === 409; ) {
              rev = await revOf(shared, rev);
              ({ status } = await call("POST", "/records", shared, { baseRev: rev, put, del: [] }));
            }
          }),
        );
      },
      once,
    );
  });
}
