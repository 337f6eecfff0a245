/** Runs the tests of the API on both kinds of database. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, describe } from "vitest";
import { hasPostgres, startTrialPostgres } from "../trial-postgres.ts";
import { type Database, type DatabaseChoice, openDatabase } from "./database.ts";
import { newToken, startMachine } from "./trial-machine.ts";

type Call = Awaited<ReturnType<typeof startMachine>>["call"];

interface Trial {
  readonly database: Database;
  /** Asks a machine with the standard settings. */
  call: Call;
  /** One more machine at the same database. */
  machine(env?: Record<string, string>): Promise<Call>;
  account(): Promise<{ token: string; rev: number }>;
}

interface TrialDatabase {
  choice: DatabaseChoice;
  remove(): void;
}

export function embedded(): TrialDatabase {
  const dataFolder = mkdtempSync(join(tmpdir(), "zelvorn-cloud-"));
  const choice = { dataFolder, databaseUrl: "", databaseConnections: 1 };
  return { choice, remove: () => rmSync(dataFolder, { recursive: true, force: true }) };
}

export async function existing(): Promise<TrialDatabase> {
  const { url, stop } = await startTrialPostgres();
  return { choice: { dataFolder: "", databaseUrl: url, databaseConnections: 5 }, remove: stop };
}

const engines = [{ engine: "embedded PostgreSQL", open: async () => embedded() }];
if (hasPostgres) engines.push({ engine: "existing PostgreSQL", open: existing });
else console.warn("No initdb and pg_ctl on this machine: the tests against an existing PostgreSQL are skipped.");

export function describeOnEachEngine(name: string, tests: (trial: Trial) => void): void {
  describe.each(engines)(`${name} on an $engine`, ({ open }) => {
    let database: Database;
    let first: Call;
    const closing: (() => unknown)[] = [];

    async function machine(env?: Record<string, string>) {
      const { call, close } = await startMachine(database, env);
      closing.unshift(close);
      return call;
    }
    beforeAll(async () => {
      const { choice, remove } = await open();
      database = await openDatabase(choice);
      closing.push(() => database.close(), remove);
      first = await machine();
    });
    afterAll(async () => {
      for (const close of closing) await close();
    });

    const call: Call = (...request) => first(...request);
    tests({
      get database() {
        return database;
      },
      call,
      machine,
      async account() {
        const token = newToken();
        await call("POST", "/link", "", { token });
        return { token, rev: (await call("GET", "/records?since=0", token)).data.rev };
      },
    });
  });
}
